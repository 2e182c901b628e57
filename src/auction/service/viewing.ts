import type { Screen } from '../../shell/navigation'
import { toast } from '../../shell/over'
import { listOf, type Options, server } from '../../shell/server'
import { ACCOMPANIED, PICK_UP, VIEWING } from './kinds'
import { askServices, isCurrent, isPaid, openService, orderService, type ServiceOrder } from './order'

/** What stands in the way of a viewing, or can become one. Nothing: a new one is ordered. */
export function viewingFrom(orders: ServiceOrder[]): { no: string } | { ask: string; order: ServiceOrder } | undefined {
  const live = orders.filter(isCurrent)
  const find = (kind: number, paid?: boolean) =>
    live.find((one) => Number(one.id_serv) === kind && (paid === undefined || isPaid(one) === paid))
  if (find(PICK_UP)) return { no: '您已经购买陪提货服务，不可再购买此服务！' }
  if (find(VIEWING, true)) return { no: '您已经购买代看货服务，不可再购买此服务！' }
  const unpaid = find(VIEWING)
  if (unpaid) return { ask: '您的代看货服务还未完成购买，是否前往查看详情？', order: unpaid }
  const with_him = find(ACCOMPANIED, true) ?? find(ACCOMPANIED)
  if (!with_him) return undefined
  const before = isPaid(with_him) ? '已成功购买' : '已选择'
  return { ask: `您此前${before}陪看货服务，是否转为代看货服务？`, order: with_him }
}

const telling = { say: (text: string) => toast(text) }

/** From the lot's screen. */
export async function buyViewing(screen: Screen, lot: string): Promise<void> {
  const answer = await askServices(lot, 1)
  if (!screen.took(answer, telling)) return
  const former = viewingFrom(listOf(answer.data))
  if (!former) return orderService(screen, VIEWING, lot, telling)
  if ('no' in former) return toast(former.no)

  const { id_serv_order, id_serv } = former.order
  const yes = await screen.ask({ title: '提示', text: former.ask })
  if (Number(id_serv) === VIEWING) return yes ? openService(screen, id_serv_order) : undefined
  if (!yes) return isPaid(former.order) ? undefined : openService(screen, id_serv_order)
  const changed = await changeToViewing(id_serv_order)
  if (screen.took(changed, telling)) openService(screen, changed.data?.id_serv_order ?? id_serv_order)
}

/** The order to go on with is another one when the former had been paid. */
export const changeToViewing = (id_serv_order: number | string, options?: Options) =>
  server.post<ServiceOrder>(`/serv/order/${id_serv_order}/${VIEWING}/change`, undefined, options)
