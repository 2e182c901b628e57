import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { closeStaleDialog, type LoadedTrade } from '../../trade/order/order'
import type { Order } from '../../trade/order/record'
import { isReturned } from '../../trade/order/state'
import { askRefund } from '../api'

const BY_TRANSFER = 1
const UNDER_WAY = 2

/**
 * Returns whether the goods were returned and the buyer has his money back. Always false for orders that were paid by
 * bank transfer: their refund takes longer, and `useRefundRedirect` opens a screen for it.
 */
export const isPaidBack = (order: Order): boolean => order.type_pay !== BY_TRANSFER && isReturned(order)

/**
 * Opens the refund screen when the refund of an order that was paid by bank transfer is on its way, which takes days.
 */
export function useRefundRedirect(trade: LoadedTrade): void {
  const screen = useScreen()
  const { side, id_order: id } = trade
  useLoad(() => askRefund(id), {
    dependsOn: () => trade.order?.type_pay === BY_TRANSFER && trade.order,
    reportErrorTo: 'banner',
    onLoaded: ({ state_payment }) => {
      if (state_payment !== UNDER_WAY) return
      closeStaleDialog(screen)
      screen.replace(`/moduleIC/pages/goods/return_price_${side}`, { id })
    },
  })
}
