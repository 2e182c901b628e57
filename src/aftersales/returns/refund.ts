import type { LoadedOrder } from '../../trade/order/order'
import type { Side } from '../../trade/order/state'
import type { Screen } from '../../shell/navigation'
import { server } from '../../shell/server'

const ENDED = 35
const UNDER_WAY = 2

/**
 * Goods that came back are followed by their money: the screen gives way to the one that tells of it. A transfer is paid
 * back by hand, and the bank's record tells how far that is.
 */
export async function followRefund(screen: Screen, side: Side, { id_order, type_pay, state_order }: LoadedOrder) {
  if (type_pay !== 1) {
    if (state_order === ENDED) screen.replace(`/moduleIC/pages/goods/return_end_${side}`, { id: id_order })
    return
  }
  const answer = await server.get<{ state_payment: number | string }>(`/icorder/bank/payment/${id_order}`)
  if (answer?.res === 'f') screen.banner(answer.msg)
  if (Number(answer?.data?.state_payment) === UNDER_WAY)
    screen.replace(`/moduleIC/pages/goods/return_price_${side}`, { id: id_order })
}
