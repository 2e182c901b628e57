import { computed, ref } from 'vue'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { useTapAction } from '../../shell/tap_action'
import { askInvoiceDetails } from './api'
import type { LoadedTrade } from './order'

/** Loads the invoice of an order whenever the screen shows, and opens the invoice forms of the buyer and the seller. */
export function useInvoice(trade: LoadedTrade) {
  const screen = useScreen()
  const { id_order } = trade
  /** Whether the server refused to send the invoice details. The buyer can still open the form and enter them. */
  const refused = ref(false)
  async function ask() {
    const response = await askInvoiceDetails(id_order)
    if (response) refused.value = response.res === 'f'
    return response
  }
  /** The buyer's invoice details; `null` until he has entered them. */
  const ticket = useLoad(ask, { reportErrorTo: 'banner' })
  screen.on('news', ticket.load)

  /** Whether the goods were sold with tax. Only then is there an invoice. */
  const taxed = computed(() => Number(trade.order?.details[0]?.has_tax) === 1)
  return {
    ticket_info: computed(() => ticket.data),
    taxed,
    /** Whether the buyer can open the form for his invoice details: until the seller has delivered the invoice. */
    needsBuyerDetails: computed(
      () => taxed.value && (ticket.data !== undefined || refused.value) && !ticket.data?.tax_file,
    ),

    want_tax_1(): void {
      const id_buyer = trade.order!.id_buyer
      screen.open('/moduleAuction/pages/ic_goods_jieyong/want_tax_buyer', { id: id_order, id_buyer })
    },
    want_tax_2: useTapAction(async () => {
      if (!ticket.data?.name_company) await screen.ifStillHere(ticket.load()) // the buyer may have entered them since
      if (!ticket.data?.name_company) return screen.showBanner(ticket.error || '等待买家填写开票资料')
      screen.open('/moduleAuction/pages/ic_goods_jieyong/want_tax_seller', { id: id_order })
    }),
  }
}
