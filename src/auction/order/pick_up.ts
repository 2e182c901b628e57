import { is_id_division } from '../../common/region/region'
import type { Screen } from '../../shell/navigation'
import { toast } from '../../shell/over'
import { listOf } from '../../shell/server'
import { PICK_UP } from '../service/kinds'
import { askServices, openService, orderService } from '../service/order'

/** Somebody of the platform fetches the goods with the buyer. He is never sold that twice. */
export async function buyPickUp(screen: Screen, lot: number | string, id_division: number | string): Promise<void> {
  if (!is_id_division(id_division)) return
  const answer = await askServices(lot, 2)
  if (!screen.took(answer)) return

  const bought = listOf(answer.data).filter(({ id_serv }) => Number(id_serv) === PICK_UP)
  const find = (fits: (pay_flag: number) => boolean) => bought.find(({ pay_flag }) => fits(Number(pay_flag)))
  if (find((flag) => flag === 2)) return toast('您已购买过该服务，不可重复购买')

  // One that is void can't be paid any more.
  const unpaid = bought.find(({ pay_flag, state_order }) => Number(pay_flag) < 2 && Number(state_order) !== -1)
  if (unpaid) {
    const sure = await screen.ask({ title: '提示', text: '您目前还有服务未完成购买，是否前往查看详情？' })
    return sure ? openService(screen, unpaid.id_serv_order) : undefined
  }
  const again = { title: '提示', text: '您购买的陪提货服务已退款，是否要再次购买？' }
  if (find((flag) => flag === 3) && !(await screen.ask(again))) return
  await orderService(screen, PICK_UP, lot)
}
