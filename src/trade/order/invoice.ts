import { computed, ref } from 'vue'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { useTapAction } from '../../shell/tap_action'
import { askInvoiceDetails } from './api'
import type { LoadedTrade } from './order'

/** The invoice of an order: what the buyer has asked for, read whenever the screen shows, and the way to its form. */
export function useInvoice(trade: LoadedTrade) {
  const screen = useScreen()
  const { id_order } = trade
  /** A refusal stands in no buyer's way to the form. */
  const refused = ref(false)
  async function ask() {
    const response = await askInvoiceDetails(id_order)
    if (response) refused.value = response.res === 'f'
    return response
  }
  /** `null` until it has been asked for. */
  const ticket = useLoad(ask, { reportErrorTo: 'banner' })
  screen.on('news', ticket.load)

  /** Only goods that were sold with tax have one. */
  const taxed = computed(() => Number(trade.order?.details[0]?.has_tax) === 1)
  return {
    ticket_info: computed(() => ticket.data),
    taxed,
    /** The buyer still has to say what should stand on it. */
    needsBuyerDetails: computed(
      () => taxed.value && (ticket.data !== undefined || refused.value) && !ticket.data?.tax_file,
    ),

    want_tax_1(): void {
      const id_buyer = trade.order!.id_buyer
      screen.open('/moduleAuction/pages/ic_goods_jieyong/want_tax_buyer', { id: id_order, id_buyer })
    },
    want_tax_2: useTapAction(async () => {
      if (!ticket.data?.name_company) await screen.ifStillHere(ticket.load()) // he may have said it since
      if (!ticket.data?.name_company) return screen.showBanner(ticket.error || '等待买家填写开票资料')
      screen.open('/moduleAuction/pages/ic_goods_jieyong/want_tax_seller', { id: id_order })
    }),
  }
}
