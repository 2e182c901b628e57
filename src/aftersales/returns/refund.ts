import { watch } from 'vue'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { endQuestion, type LoadedTrade } from '../../trade/order/order'
import { isReturned } from '../../trade/order/state'
import { askRefund } from '../api'

const BY_TRANSFER = 1
const UNDER_WAY = 2

/**
 * Goods that came back are followed by their money: the screen gives way to the one that tells of it. A transfer is paid
 * back by hand, and the bank's record tells how far that is.
 */
export function followRefund(trade: LoadedTrade): void {
  const screen = useScreen()
  const { side, id_order: id } = trade
  const byTransfer = (order = trade.order) => order?.type_pay === BY_TRANSFER && order
  useLoad(() => askRefund(id), {
    by: () => byTransfer(),
    tell: 'banner',
    came: ({ state_payment }) => {
      if (state_payment !== UNDER_WAY) return
      endQuestion(screen)
      screen.replace(`/moduleIC/pages/goods/return_price_${side}`, { id })
    },
  })
  watch(
    () => trade.order,
    (order) => {
      if (order && !byTransfer(order) && isReturned(order))
        screen.replace(`/moduleIC/pages/goods/return_end_${side}`, { id })
    },
  )
}
