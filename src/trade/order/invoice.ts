import { computed, ref } from 'vue'
import { useScreen } from '../../shell/navigation'
import { askTax } from './api'
import type { LoadedTrade } from './order'
import type { TaxRequest } from './record'

/** The invoice of an order: what the buyer has asked for, read whenever the screen shows, and the way to its form. */
export function useInvoice(trade: LoadedTrade) {
  const screen = useScreen()
  const { id_order } = trade
  /** Nothing until it has been asked for. */
  const ticket_info = ref<TaxRequest | null>()

  screen.on('show', taxTicket)
  async function taxTicket(): Promise<void> {
    const answer = await askTax(id_order)
    if (answer?.res === 's') ticket_info.value = answer.data ?? null
    else ticket_info.value ??= null
    if (answer?.res === 'f') screen.banner(answer.msg)
  }

  /** Only goods that were sold with tax have one. */
  const taxed = computed(() => Number(trade.order?.details[0]?.has_tax) === 1)
  return {
    ticket_info,
    taxed,
    /** The buyer still has to say what should stand on it. */
    wanted: computed(() => taxed.value && ticket_info.value !== undefined && !ticket_info.value?.tax_file),

    want_tax_1(): void {
      const id_buyer = trade.order!.id_buyer
      screen.open('/moduleAuction/pages/ic_goods_jieyong/want_tax_buyer', { id: id_order, id_buyer })
    },
    want_tax_2(): void {
      if (!ticket_info.value?.name_company) return screen.banner('等待买家填写开票资料')
      screen.open('/moduleAuction/pages/ic_goods_jieyong/want_tax_seller', { id: id_order })
    },
  }
}
