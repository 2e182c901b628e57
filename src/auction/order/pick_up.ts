import { is_id_division } from '../../common/region/region'
import { showConfirm, toast } from '../../shell/dialogs'
import type { Screen } from '../../shell/navigation'
import { askServices } from '../api'
import { PICK_UP } from '../service/kinds'
import { isPaid, isRefunded, isUnpaid, isVoid } from '../service/order'
import { openService, orderService } from '../service/ordering'

/**
 * Orders a pick-up for a lot: an employee of the platform goes with the buyer to collect the goods. If the buyer has
 * already paid for a pick-up of this lot, shows an error instead.
 */
export async function buyPickUp(screen: Screen, lot: number | string, id_division: number | string): Promise<void> {
  if (!is_id_division(id_division)) return
  const response = await screen.ifStillHere(askServices(lot, 2))
  if (!screen.checkSuccess(response)) return

  const bought = (response.data ?? []).filter(({ id_serv }) => Number(id_serv) === PICK_UP)
  if (bought.some(isPaid)) return toast('您已购买过该服务，不可重复购买')

  // Ignores void orders: they can't be paid any more, so the buyer may order a new pick-up.
  const unpaid = bought.find((order) => isUnpaid(order) && !isVoid(order))
  if (unpaid) {
    const sure = await screen.ifStillHere(showConfirm('您目前还有服务未完成购买，是否前往查看详情？'))
    return sure ? openService(screen, unpaid.id_serv_order) : undefined
  }
  const again = '您购买的陪提货服务已退款，是否要再次购买？'
  if (bought.some(isRefunded) && !(await screen.ifStillHere(showConfirm(again)))) return
  await orderService(screen, PICK_UP, lot)
}
