import type { BankResult } from '../common/bank/result'
import { extractRows, verifyAddedIfLost, verifyIfLost } from '../shell/lost_responses'
import { listOf, server, uri } from '../shell/server'
import type { Address } from '../trade/order/address'
import {
  askAddress,
  askAddresses,
  askOrdersOfQuotationNow,
  makeOrderCheck,
  rememberOrderRequest,
  SIDE_IN_PATH,
} from '../trade/order/api'
import type { Order } from '../trade/order/record'
import {
  isCancelledByBuyer,
  isCancelledBySeller,
  isCancelling,
  makeReachedCheck,
  type Side,
} from '../trade/order/state'
import type { CartRecord } from './cart/item'

// Requests about the cart, delivery addresses and orders. Functions named `ask…` only read; the others change data.

// ---- The cart ----

export const askCart = () => server.list<CartRecord>('/icbuyer/shoppingcart')
/** Adds a quotation to the cart. If the cart already contains the quotation, only the quantity is replaced. */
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
/** Loads the name and the type of a seller's company. `org_type`: 1 enterprise, 2 individual business. */
export const askSeller = (id_company: number) =>
  server.get<{ company_name: string; org_type: number } | null>(uri`/company/get/info/${id_company}`)

// ---- The address book ----

const COMPARED_FIELDS = ['uname', 'phone', 'address', 'id_division'] as const
const isSameAddress = (one: Partial<Address>, other: Partial<Address>) =>
  COMPARED_FIELDS.every((name) => String(one[name]) === String(other[name])) &&
  Number(one.is_default) === Number(other.is_default)

export const addAddress = (address: Omit<Address, 'id'>) =>
  verifyIfLost(server.post('/company/address/create', { ...address }), async () =>
    (await askAddresses())?.data?.some((one) => isSameAddress(one, address)),
  )
export const changeAddress = (address: Address) =>
  verifyIfLost(server.post('/company/address/update', { ...address }), async () => {
    const now = (await askAddress(String(address.id)))?.data
    return !!now && isSameAddress(now, address)
  })
export const deleteAddress = (id: number) =>
  verifyIfLost(server.get(uri`/company/address/del/${id}`), async () => {
    const left = (await askAddresses())?.data
    return left && !left.some((one) => one.id === id)
  })

// ---- Creating and paying an order ----

export interface NewOrder {
  id_saler: number
  id_addr_goods: number
  /** 1: create the order even though the seller's deposit is too low for it. The buyer was warned and has agreed. */
  flag_force: 0 | 1
  /** 1: the order is a counter-offer. Its `details` contain the price that the buyer proposes. */
  bargain?: 1
  details: { id_goods: number; id_quotation: number; quantity: number; price?: number }[]
}
type OrderIds = Pick<Order, 'id_order'>[]
/**
 * Creates an order. `earlier`: the buyer's previous orders for this quotation. After a lost response, an order that
 * isn't among them is the new one. `seen`: the previous orders about which the app has warned the buyer. If he orders
 * all the same, the request counts as a further order, not as a retry.
 */
export const createOrder = (order: NewOrder, earlier: OrderIds, seen: OrderIds = []) => {
  const { id_quotation, quantity } = order.details[0]!
  const sending = server.post<{ id_order: number | string } | null>('/icorder/create', { ...order })
  rememberOrderRequest(id_quotation, sending)
  const withRowIds = <One extends OrderIds[number]>(orders: One[]) =>
    orders.map((one) => ({ ...one, id: one.id_order }))
  return verifyAddedIfLost(
    sending,
    {
      duplicateKey: `order ${id_quotation} ${quantity}`,
      rowsBefore: withRowIds(earlier),
      ask: () => extractRows(askOrdersOfQuotationNow(id_quotation), (orders) => orders && withRowIds(orders)),
      matches: ({ details }) => Number(details?.[0]?.quantity ?? quantity) === quantity,
    },
    { changeKey: JSON.stringify([order, seen.map(({ id_order }) => id_order)]) },
  )
}
/**
 * Loads the total quantity of the paid orders for a quotation, in the quotation's unit (pieces, or thousands of
 * pieces).
 */
export const askOrderedQuantity = (id_quotation: number) =>
  server.get<number>(uri`/icorder/total/quantity/quotation/${id_quotation}`)
/** Changes the delivery address of an unpaid order to another address of the buyer's company. */
export const changeOrderAddress = (id_order: string, id_addr_goods: string) =>
  verifyIfLost(server.post('/icorder/update', { id_order, id_addr_goods }), async () => {
    const to = (await askAddress(id_addr_goods))?.data
    return !!to && makeOrderCheck('buyer', id_order, ({ addr }) => addr === `${to.uname};${to.phone};${to.address}`)()
  })

/**
 * Pays an order. After a lost response, call `askPayment` before paying again: the order may have been paid already.
 */
export const payOrder = (id_order: string, payment: Record<string, string>) =>
  server.post<BankResult>(uri`/icorder/pay/${id_order}`, payment)
export const confirmPayment = (id: string | number | undefined, smsCode: string) =>
  server.post<BankResult>('/zjpay/pay/sms', { id, smsCode })
export const askPayment = (id_order: string) => server.get<BankResult>(uri`/icorder/paystate/${id_order}`)
/** Makes an order payable again after a failed payment. The order may get a new number, which the response contains. */
export const renewPayment = (id_order: string) =>
  server.get<{ id_order: string | number } | null>(uri`/icorder/repay/${id_order}`)

// ---- Lists of orders ----

/** Filter for a list of orders. Without any value, all orders match. */
export interface OrderQuery {
  /** The servers' number of an order state, from `stateCode`. */
  state?: number
  /** 1: only orders in which one side broke the contract. 2: only terminated trades. */
  state_main?: number
  /** 1: only orders that began with a counter-offer. */
  bargain?: number
}
export const askOrders = (side: Side, query: OrderQuery & { page: number; size: number }) =>
  server.get<{ list: Order[]; totalCount: number }>(uri`/icorder/page/${SIDE_IN_PATH[side]}`, {
    state: 0,
    state_main: 0,
    bargain: 0,
    ...query,
  })
/** Deletes an order from the user's own list. The other side keeps it. */
export const deleteOrder = (side: Side, { id_order, state_order: state }: Order) =>
  verifyIfLost(server.post(uri`/icorder/delete/${id_order}`), async () => {
    const left = (await askOrders(side, { state, page: 1, size: 100 }))?.data
    return !!left && Number(left.totalCount) <= 100 && !listOf(left.list).some((one) => one.id_order === id_order)
  })
/** Loads the orders that nobody in the seller's company has opened yet. */
export const askUnreadOrders = () => server.list<Pick<Order, 'id_order' | 'state_order'>>('/icorder/read/1/saler')
export const markOrderRead = (id: string) => server.post(uri`/icorder/read/${id}`)

// ---- Steps of the buyer ----

/** Cancels an unpaid order. For a paid order, only asks the seller to agree to the cancellation. */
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
    makeOrderCheck('buyer', id, makeReachedCheck('returnAsked')),
  )

// ---- Steps of the seller ----

export const cancelOrder = (id: string) =>
  verifyIfLost(server.post(uri`/icorder/cancel/${id}`), makeOrderCheck('seller', id, isCancelledBySeller))
export const agreeToCancel = (id: string) =>
  verifyIfLost(server.post(uri`/icorder/agree/cancel/${id}`), makeOrderCheck('seller', id, isCancelledByBuyer))
export const sendGoods = (id_order: string) =>
  verifyIfLost(
    server.post('/icorder/send/goods', { id_order }),
    makeOrderCheck('seller', id_order, makeReachedCheck('shipped')),
  )
/** Accepts a buyer's counter-offer, as proposed or with another price and quantity. */
export const agreeToBargain = (
  id_order: string,
  details: { id: number; id_goods: number; id_quotation: number; price: number; quantity: number }[],
) =>
  verifyIfLost(
    server.post('/icsaller/bargain', { id_order, details }),
    makeOrderCheck('seller', id_order, makeReachedCheck('agreed')),
  )

/** Bank account to which the platform transfers a seller's money. */
export interface PayoutAccount {
  name_account: string
  num_account: string
  name_bank: string
}
export const askPayoutAccount = () => server.get<PayoutAccount | null>('/company/account')
export const requestPayout = (id_order: string) => server.post('/icorder/apply/money', { id_order })
