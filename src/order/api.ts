import type { BankResult } from '../common/bank/result'
import { extractRows, verifyAddedIfLost, verifyIfLost } from '../shell/lost_responses'
import { listOf, server, uri } from '../shell/server'
import type { Address } from '../trade/order/address'
import {
  askAddress,
  askAddresses,
  askOrdersWithoutWaiting,
  makeOrderCheck,
  SIDE_IN_PATH,
  trackNewOrder,
} from '../trade/order/api'
import type { Order } from '../trade/order/record'
import { hasReached, isCancelledByBuyer, isCancelledBySeller, isCancelling, type Side } from '../trade/order/state'
import type { CartRecord } from './cart/item'

// What is asked about the cart, the address book and orders. `ask…` only reads; everything else changes something.

// ---- The cart ----

export const askCart = () => server.list<CartRecord>('/icbuyer/shoppingcart')
/** A line that is there gets this quantity. */
export const putInCart = (line: Omit<CartRecord, 'quantity'> & { quantity: number | string }) =>
  verifyIfLost(server.post('/icbuyer/addic', [line]), async () =>
    (await askCart())?.data?.some(({ id, quantity }) => id === line.id && Number(quantity) === Number(line.quantity)),
  )
export const takeOutOfCart = (ids: number[]) => {
  const lines = ids.map((id) => ({ id }))
  return verifyIfLost(server.post('/icbuyer/delic', lines), async () => {
    const left = (await askCart())?.data
    return left && !left.some(({ id }) => ids.includes(id))
  })
}
/** Under which name a seller trades, and what kind of company that is. */
export const askSeller = (id_company: number) =>
  server.get<{ company_name: string; org_type: number } | null>(uri`/company/get/info/${id_company}`)

// ---- The address book ----

const KEPT = ['uname', 'phone', 'address', 'id_division'] as const
const same = (one: Partial<Address>, other: Partial<Address>) =>
  KEPT.every((name) => String(one[name]) === String(other[name])) && Number(one.is_default) === Number(other.is_default)

export const addAddress = (address: Omit<Address, 'id'>) =>
  verifyIfLost(server.post('/company/address/create', { ...address }), async () =>
    (await askAddresses())?.data?.some((one) => same(one, address)),
  )
export const changeAddress = (address: Address) =>
  verifyIfLost(server.post('/company/address/update', { ...address }), async () => {
    const now = (await askAddress(String(address.id)))?.data
    return !!now && same(now, address)
  })
export const deleteAddress = (id: number) =>
  verifyIfLost(server.get(uri`/company/address/del/${id}`), async () => {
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
  trackNewOrder(id_quotation, sending)
  const listed = <One extends Made[number]>(orders: One[]) => orders.map((one) => ({ ...one, id: one.id_order }))
  return verifyAddedIfLost(
    sending,
    {
      duplicateKey: `order ${id_quotation} ${quantity}`,
      rowsBefore: listed(earlier),
      ask: () => extractRows(askOrdersWithoutWaiting(id_quotation), (orders) => orders && listed(orders)),
      matches: ({ details }) => Number(details?.[0]?.quantity ?? quantity) === quantity,
    },
    { changeKey: JSON.stringify([order, seen.map(({ id_order }) => id_order)]) },
  )
}
/** How much has been ordered on a quotation, in its own unit. */
export const askOrderedQuantity = (id_quotation: number) =>
  server.get<number>(uri`/icorder/total/quantity/quotation/${id_quotation}`)
/** To another address of the book. */
export const changeOrderAddress = (id_order: string, id_addr_goods: string) =>
  verifyIfLost(server.post('/icorder/update', { id_order, id_addr_goods }), async () => {
    const to = (await askAddress(id_addr_goods))?.data
    return !!to && makeOrderCheck('buyer', id_order, ({ addr }) => addr === `${to.uname};${to.phone};${to.address}`)()
  })

/** Money moves: when its answer got lost, `askPayment` tells what became of it, before anything is paid again. */
export const payOrder = (id_order: string, payment: Record<string, string>) =>
  server.post<BankResult>(uri`/icorder/pay/${id_order}`, payment)
export const confirmPayment = (id: string | number | undefined, smsCode: string) =>
  server.post<BankResult>('/zjpay/pay/sms', { id, smsCode })
export const askPayment = (id_order: string) => server.get<BankResult>(uri`/icorder/paystate/${id_order}`)
/** After a payment that failed: under which number the order can be paid now. */
export const renewPayment = (id_order: string) =>
  server.get<{ id_order: string | number } | null>(uri`/icorder/repay/${id_order}`)

// ---- Orders in lists ----

/** All, or those in a state, of an end before their time, or with a bargain. */
export interface OrderQuery {
  state?: number
  state_main?: number
  bargain?: number
}
export const askOrders = (side: Side, query: OrderQuery & { page: number; size: number }) =>
  server.get<{ list: Order[]; totalCount: number }>(uri`/icorder/page/${SIDE_IN_PATH[side]}`, {
    state: 0,
    state_main: 0,
    bargain: 0,
    ...query,
  })
/** From the list of who asks. */
export const deleteOrder = (side: Side, { id_order, state_order: state }: Order) =>
  verifyIfLost(server.post(uri`/icorder/delete/${id_order}`), async () => {
    const left = (await askOrders(side, { state, page: 1, size: 100 }))?.data
    return !!left && Number(left.totalCount) <= 100 && !listOf(left.list).some((one) => one.id_order === id_order)
  })
/** Those that nobody on the seller's side has opened yet. */
export const askUnreadOrders = () => server.list<Pick<Order, 'id_order' | 'state_order'>>('/icorder/read/1/saler')
export const markOrderRead = (id: string) => server.post(uri`/icorder/read/${id}`)

// ---- What the buyer does ----

/** An unpaid order is cancelled at once, of a paid one the seller is asked. */
export const applyToCancel = (id: string) =>
  verifyIfLost(
    server.post(uri`/icorder/apply/cacel/${id}`),
    makeOrderCheck('buyer', id, (order) => isCancelling(order) || isCancelledByBuyer(order)),
  )
export const remindSeller = (id: string) => server.get(uri`/icorder/remind/delivery/${id}/2`)
export const extendReceiptDeadline = (id_order: string, delay_days: number) =>
  verifyIfLost(
    server.post('/icorder/delay/receive', { delay_days, id_order }),
    makeOrderCheck('buyer', id_order, (order) => Number(order.delay_days) > 0),
  )
export const applyToReturn = (id: string, reason: string) =>
  verifyIfLost(
    server.post(uri`/icorder/apply/return/${id}?${new URLSearchParams({ reason })}`),
    makeOrderCheck('buyer', id, hasReached('returnAsked')),
  )

// ---- What the seller does ----

export const cancelOrder = (id: string) =>
  verifyIfLost(server.post(uri`/icorder/cancel/${id}`), makeOrderCheck('seller', id, isCancelledBySeller))
export const agreeToCancel = (id: string) =>
  verifyIfLost(server.post(uri`/icorder/agree/cancel/${id}`), makeOrderCheck('seller', id, isCancelledByBuyer))
export const sendGoods = (id_order: string) =>
  verifyIfLost(
    server.post('/icorder/send/goods', { id_order }),
    makeOrderCheck('seller', id_order, hasReached('shipped')),
  )
/** To a price that the buyer has proposed, or with figures of his own. */
export const agreeToBargain = (
  id_order: string,
  details: { id: number; id_goods: number; id_quotation: number; price: number; quantity: number }[],
) =>
  verifyIfLost(
    server.post('/icsaller/bargain', { id_order, details }),
    makeOrderCheck('seller', id_order, hasReached('agreed')),
  )

/** Where the platform pays a company what it has earned. */
export interface PayoutAccount {
  name_account: string
  num_account: string
  name_bank: string
}
export const askPayoutAccount = () => server.get<PayoutAccount | null>('/company/account')
export const requestPayout = (id_order: string) => server.post('/icorder/apply/money', { id_order })
