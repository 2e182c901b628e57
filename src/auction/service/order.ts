import { LOST, type Screen } from '../../shell/navigation'
import { toast } from '../../shell/over'
import { server } from '../../shell/server'

/** A service that somebody has ordered for a lot. */
export interface ServiceOrder {
  id_serv_order: number | string
  /** See `KINDS`. */
  id_serv: number
  /** 2 paid, 3 refunded, less is unpaid. */
  pay_flag: number
  /** -1 void, 1 ordered, 2 under way, 3 done, 4 changed to another kind. */
  state_order?: number
  /** The lot, and in lists its name and picture. */
  order_ref?: number | string
  order_ref_str?: string
  url_pic?: string
  /** Whom the platform speaks to; nobody: the default contact. */
  id_contact?: number | string
  type_pay?: number
  /** Another order, of which this one came; "0" for none. */
  id_order_chg?: number | string
  /** In 1/1,000 yuan. */
  amount?: number
  ltm_create?: number
  ltm_update?: number
}

// Where a service stands, and its payment, by name.
type Stands = Pick<ServiceOrder, 'state_order'>
type Payment = Pick<ServiceOrder, 'pay_flag'>
const stands = (code: number) => (order: Stands) => Number(order.state_order) === code
export const isVoid = stands(-1)
export const isOrdered = stands(1)
export const isUnderWay = stands(2)
export const isFinished = stands(3)
/** To another kind. */
export const isChanged = stands(4)
/** The sale of the lot goes on. */
export const isOpen = ({ state_order }: Stands): boolean => Number(state_order) > 0

export const isUnpaid = ({ pay_flag }: Payment): boolean => Number(pay_flag) < 2
/** The bill has been written. */
export const isBilled = ({ pay_flag }: Payment): boolean => Number(pay_flag) === 1
export const isPaid = ({ pay_flag }: Payment): boolean => Number(pay_flag) === 2
export const isRefunded = ({ pay_flag }: Payment): boolean => Number(pay_flag) === 3

/** It can be paid: neither paid, nor given back, nor void. */
export const isPayable = (order: ServiceOrder): boolean => isUnpaid(order) && isOpen(order)

/** It counts: neither changed to another kind nor given back. */
export const isCurrent = (order: ServiceOrder): boolean => !isChanged(order) && !isRefunded(order)

export const askService = (serv_id: number | string) => server.get<ServiceOrder>(`/serv/${serv_id}/order`)

/** The viewings of a lot (1), or its pick-ups (2), that the user has ordered. */
export const askServices = (lot: number | string, group: 1 | 2) =>
  server.get<ServiceOrder[]>(`/serv/order/${lot}`, { group })

/** To where a service is paid, unless the user has gone on to something else meanwhile. */
export function openService(screen: Screen, serv_id: number | string): void {
  if (screen.state.shown) screen.open('/moduleAuction/pages/order/service_buy', { serv_id })
}

/**
 * Orders a service for a lot and leads to its payment. Ask first whether there is one already: `askServices`. `telling`
 * is how `took` tells why there is none.
 */
export async function orderService(
  screen: Screen,
  id_serv: number,
  order_ref: number | string,
  telling: Parameters<Screen['took']>[1] = {},
): Promise<void> {
  const contact = await server.get<{ id_contact: number | string } | null>('/contact/default')
  if (!screen.took(contact, telling)) return
  if (!contact.data) return toast('请先设置默认联系人')
  const { id_contact } = contact.data
  const made = await server.post<ServiceOrder>('/serv/order/add', { id_serv, order_ref, id_contact, type_pay: 2 })
  if (!screen.took(made, telling)) return
  if (made.data) openService(screen, made.data.id_serv_order)
  else toast(LOST)
}
