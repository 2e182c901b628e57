import { LOST, type Screen } from '../../shell/navigation'
import { toast } from '../../shell/over'
import { listOf, server } from '../../shell/server'

/** Somebody of the platform goes to see a lot (3 for the buyer, 2 with him), or to fetch it with him (4). */
export interface ServiceOrder {
  id_serv_order: number | string
  id_serv: number
  /** 2 paid, 3 refunded, less is unpaid. */
  pay_flag: number
  /** 4: it has been changed to another kind. */
  state_order?: number
}

const VIEWING = 3

/** What stands in the way of a viewing, or can become one. Nothing: a new one is ordered. */
export function viewingFrom(orders: ServiceOrder[]): { no: string } | { ask: string; order: ServiceOrder } | undefined {
  const live = orders.filter(({ pay_flag, state_order }) => pay_flag !== 3 && state_order !== 4)
  const find = (kind: number, paid?: boolean) =>
    live.find(({ id_serv, pay_flag }) => id_serv === kind && (paid === undefined || (pay_flag === 2) === paid))
  if (find(4)) return { no: '您已经购买陪提货服务，不可再购买此服务！' }
  if (find(VIEWING, true)) return { no: '您已经购买代看货服务，不可再购买此服务！' }
  const unpaid = find(VIEWING)
  if (unpaid) return { ask: '您的代看货服务还未完成购买，是否前往查看详情？', order: unpaid }
  const with_him = find(2, true) ?? find(2)
  if (!with_him) return undefined
  const before = with_him.pay_flag === 2 ? '已成功购买' : '已选择'
  return { ask: `您此前${before}陪看货服务，是否转为代看货服务？`, order: with_him }
}

const say = { say: (text: string) => toast(text) }

export async function buyViewing(screen: Screen, lot: string): Promise<void> {
  const pay = (serv_id: number | string) => screen.open('/moduleAuction/pages/order/service_buy', { serv_id })
  const answer = await server.get<ServiceOrder[]>(`/serv/order/${lot}`, { group: 1 })
  if (!screen.took(answer, say)) return
  const former = viewingFrom(listOf(answer.data))
  if (!former) return order(screen, lot, pay)
  if ('no' in former) return toast(former.no)

  const { id_serv_order, id_serv, pay_flag } = former.order
  const yes = await screen.ask({ title: '提示', text: former.ask })
  if (id_serv === VIEWING) return yes ? pay(id_serv_order) : undefined
  if (!yes) return pay_flag === 2 ? undefined : pay(id_serv_order)
  const changed = await server.post<ServiceOrder>(`/serv/order/${id_serv_order}/${VIEWING}/change`)
  if (screen.took(changed, say)) pay(changed.data?.id_serv_order ?? id_serv_order)
}

async function order(screen: Screen, order_ref: string, pay: (id: number | string) => void): Promise<void> {
  const contact = await server.get<{ id_contact: number }>('/contact/default')
  if (!screen.took(contact, say)) return
  if (!contact.data) return toast('请先设置默认联系人')
  const made = await server.post<ServiceOrder>('/serv/order/add', {
    id_serv: VIEWING,
    order_ref,
    id_contact: contact.data.id_contact,
    type_pay: 2,
  })
  if (!screen.took(made, say)) return
  if (made.data) pay(made.data.id_serv_order)
  else toast(LOST)
}
