import type { BankResult } from '../common/bank/result'
import { orAdded, orArrived, rowsOf } from '../shell/changes'
import { at, listOf, server } from '../shell/server'
import type { Address } from '../trade/order/address'
import { askAddress, askAddresses, askOrdersSoFar, isMaking, orderSays, WIRE } from '../trade/order/api'
import type { Order } from '../trade/order/record'
import { hasBeen, isCancelledByBuyer, isCancelledBySeller, isCancelling, type Side } from '../trade/order/state'
import type { CartLine } from './cart/item'

// What is asked about the cart, the address book and orders. `ask…` only reads; everything else changes something.

// ---- The cart ----

export const askCart = () => server.list<CartLine>('/icbuyer/shoppingcart')
/** A line that is there gets this quantity. */
export const putInCart = (line: Omit<CartLine, 'quantity'> & { quantity: number | string }) =>
  orArrived(server.post('/icbuyer/addic', [line]), async () =>
    (await askCart())?.data?.some(({ id, quantity }) => id === line.id && Number(quantity) === Number(line.quantity)),
  )
export const takeOutOfCart = (ids: number[]) => {
  const lines = ids.map((id) => ({ id }))
  return orArrived(server.post('/icbuyer/delic', lines), async () => {
    const left = (await askCart())?.data
    return left && !left.some(({ id }) => ids.includes(id))
  })
}
/** Under which name a seller trades, and what kind of company that is. */
export const askSeller = (id_company: number) =>
  server.get<{ company_name: string; org_type: number } | null>(at`/company/get/info/${id_company}`)

// ---- The address book ----

const KEPT = ['uname', 'phone', 'address', 'id_division'] as const
const same = (one: Partial<Address>, other: Partial<Address>) =>
  KEPT.every((name) => String(one[name]) === String(other[name])) && Number(one.is_default) === Number(other.is_default)

export const addAddress = (address: Omit<Address, 'id'>) =>
  orArrived(server.post('/company/address/create', { ...address }), async () =>
    (await askAddresses())?.data?.some((one) => same(one, address)),
  )
export const changeAddress = (address: Address) =>
  orArrived(server.post('/company/address/update', { ...address }), async () => {
    const now = (await askAddress(String(address.id)))?.data
    return !!now && same(now, address)
  })
export const deleteAddress = (id: number) =>
  orArrived(server.get(at`/company/address/del/${id}`), async () => {
    const left = (await askAddresses())?.data
    return left && !left.some((one) => one.id === id)
  })

// ---- An order comes into being, and is paid ----

export interface NewOrder {
  id_saler: number
  id_addr_goods: number
  /** 1: although the seller's deposit doesn't cover it. */
  flag_force: 0 | 1
  /** 1: at a price that the buyer proposes. */
  bargain?: 1
  details: { id_goods: number; id_quotation: number; quantity: number; price?: number }[]
}
type Made = Pick<Order, 'id_order'>[]
/** `earlier` are the orders that there were on its quotation before. Who has `seen` some and goes on wants one more. */
export const createOrder = (order: NewOrder, earlier: Made, seen: Made = []) => {
  const { id_quotation, quantity } = order.details[0]!
  const sending = server.post<{ id_order: number | string } | null>('/icorder/create', { ...order })
  isMaking(id_quotation, sending)
  const listed = <One extends Made[number]>(orders: One[]) => orders.map((one) => ({ ...one, id: one.id_order }))
  return orAdded(
    sending,
    {
      alike: `order ${id_quotation} ${quantity}`,
      before: listed(earlier),
      ask: () => rowsOf(askOrdersSoFar(id_quotation), (orders) => orders && listed(orders)),
      isIt: ({ details }) => Number(details?.[0]?.quantity ?? quantity) === quantity,
    },
    { same: JSON.stringify([order, seen.map(({ id_order }) => id_order)]) },
  )
}
/** How much has been ordered on a quotation, in its own unit. */
export const askOrdered = (id_quotation: number) =>
  server.get<number>(at`/icorder/total/quantity/quotation/${id_quotation}`)
/** To another address of the book. */
export const moveOrder = (id_order: string, id_addr_goods: string) =>
  orArrived(server.post('/icorder/update', { id_order, id_addr_goods }), async () => {
    const to = (await askAddress(id_addr_goods))?.data
    return !!to && orderSays('buyer', id_order, ({ addr }) => addr === `${to.uname};${to.phone};${to.address}`)()
  })

/** Money moves: when its answer got lost, `askPayment` tells what became of it, before anything is paid again. */
export const payOrder = (id_order: string, payment: Record<string, string>) =>
  server.post<BankResult>(at`/icorder/pay/${id_order}`, payment)
export const confirmPayment = (id: string | number | undefined, smsCode: string) =>
  server.post<BankResult>('/zjpay/pay/sms', { id, smsCode })
export const askPayment = (id_order: string) => server.get<BankResult>(at`/icorder/paystate/${id_order}`)
/** After a payment that failed: under which number the order can be paid now. */
export const renewPayment = (id_order: string) =>
  server.get<{ id_order: string | number } | null>(at`/icorder/repay/${id_order}`)

// ---- Orders in lists ----

/** All, or those in a state, of an end before their time, or with a bargain. */
export interface OrderQuery {
  state?: number
  state_main?: number
  bargain?: number
}
export const askOrders = (side: Side, query: OrderQuery & { page: number; size: number }) =>
  server.get<{ list: Order[]; totalCount: number }>(at`/icorder/page/${WIRE[side]}`, {
    state: 0,
    state_main: 0,
    bargain: 0,
    ...query,
  })
/** From the list of who asks. */
export const deleteOrder = (side: Side, { id_order, state_order: state }: Order) =>
  orArrived(server.post(at`/icorder/delete/${id_order}`), async () => {
    const left = (await askOrders(side, { state, page: 1, size: 100 }))?.data
    return !!left && Number(left.totalCount) <= 100 && !listOf(left.list).some((one) => one.id_order === id_order)
  })
/** Those that nobody on the seller's side has opened yet. */
export const askUnread = () => server.list<Pick<Order, 'id_order' | 'state_order'>>('/icorder/read/1/saler')
export const markRead = (id: string) => server.post(at`/icorder/read/${id}`)

// ---- What the buyer does ----

/** An unpaid order is cancelled at once, of a paid one the seller is asked. */
export const applyToCancel = (id: string) =>
  orArrived(
    server.post(at`/icorder/apply/cacel/${id}`),
    orderSays('buyer', id, (order) => isCancelling(order) || isCancelledByBuyer(order)),
  )
export const remindSeller = (id: string) => server.get(at`/icorder/remind/delivery/${id}/2`)
export const extendReceipt = (id_order: string, delay_days: number) =>
  orArrived(
    server.post('/icorder/delay/receive', { delay_days, id_order }),
    orderSays('buyer', id_order, (order) => Number(order.delay_days) > 0),
  )
export const applyToReturn = (id: string, reason: string) =>
  orArrived(
    server.post(at`/icorder/apply/return/${id}?${new URLSearchParams({ reason })}`),
    orderSays('buyer', id, hasBeen('returnAsked')),
  )

// ---- What the seller does ----

export const cancelOrder = (id: string) =>
  orArrived(server.post(at`/icorder/cancel/${id}`), orderSays('seller', id, isCancelledBySeller))
export const agreeToCancel = (id: string) =>
  orArrived(server.post(at`/icorder/agree/cancel/${id}`), orderSays('seller', id, isCancelledByBuyer))
export const sendGoods = (id_order: string) =>
  orArrived(server.post('/icorder/send/goods', { id_order }), orderSays('seller', id_order, hasBeen('shipped')))
/** To a price that the buyer has proposed, or with figures of his own. */
export const agreeToBargain = (
  id_order: string,
  details: { id: number; id_goods: number; id_quotation: number; price: number; quantity: number }[],
) =>
  orArrived(server.post('/icsaller/bargain', { id_order, details }), orderSays('seller', id_order, hasBeen('agreed')))

/** Where the platform pays a company what it has earned. */
export interface Receiver {
  name_account: string
  num_account: string
  name_bank: string
}
export const askReceiver = () => server.get<Receiver | null>('/company/account')
export const applyForMoney = (id_order: string) => server.post('/icorder/apply/money', { id_order })
