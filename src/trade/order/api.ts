import { verifyIfLost } from '../../shell/lost_responses'
import { type ApiResponse, server, uri } from '../../shell/server'
import type { Bargain, Enquiry, Quotation } from '../quotation/record'
import type { Address } from './address'
import type { InvoiceDetails, Order, OrderPicture, StateLog } from './record'
import { isReceived, type Side } from './state'

// Requests about orders, shared by several feature folders. Functions named `ask…` only read; the others change data.

/** The two sides of a trade, as the servers spell them in their paths. */
export const SIDE_IN_PATH: Record<Side, string> = { buyer: 'buyer', seller: 'saler' }

/** Loads an order as its buyer or as its seller. The server refuses if the user is on the other side. */
export const askOrder = (side: Side, id: string) => server.get<Order>(uri`/icorder/${SIDE_IN_PATH[side]}/${id}`)

/** Returns a check for `verifyIfLost`: after a lost response, it loads the order and tests if the change was made. */
export const makeOrderCheck = (side: Side, id: string, isApplied: (order: Order) => boolean) => async () => {
  const order = (await askOrder(side, id))?.data
  return order && isApplied(order)
}

/** Confirms that the buyer has received the goods. After that he can't open a dispute. */
export const receiveGoods = (id: string) =>
  verifyIfLost(server.post(uri`/icorder/receive/${id}`), makeOrderCheck('buyer', id, isReceived))

export const askQuotation = (id: number) => server.get<Quotation>(uri`/get/quotation/${id}`)
/** Loads the enquiry that a quotation answers. Takes the quotation's `id_enquiry_detail`. */
export const askEnquiryOf = (id_enquiry_detail: number) =>
  server.get<Enquiry | null>(uri`/enquiry/get/by/detailId/${id_enquiry_detail}`)
export const askBargains = (id_order: string) => server.list<Bargain>(uri`/icorder/bargains/${id_order}`)
/** Loads the time at which an order entered a state. `state` is the servers' number of that state. */
export const askStateTime = (id_order: string, state: number) =>
  server.get<StateLog | null>(uri`/icorder/log/${id_order}/${state}`)

/** Loads the invoice details that the buyer entered for an order; `null` if he hasn't entered any. */
export const askInvoiceDetails = (id_order: string) =>
  server.get<InvoiceDetails | null>(uri`/icorder/tax/${id_order}/detail`)

/** Time limits for the steps of an order, in ms. The servers send numbers or text. */
export type StepTimeLimits = Record<
  'LTM_RCV_END' | 'LTM_AGREE_RETURN' | 'LTM_RETURN_SEND' | 'LTM_RECV_RETURN',
  number | string
>
export const askStepTimeLimits = () => server.get<StepTimeLimits>('/icorder/task/times')

/** The company on the other side of a trade. */
export interface OtherSide {
  id: number
  company_name: string
  phone: string
}
export const askOtherSide = (id_user: number) => server.get<OtherSide>(uri`/icbuyersaler/info/${id_user}`)

// ---- Before an order is created ----

/** Requests that are creating an order at this moment, keyed by quotation id. */
const creating = new Map<number, Promise<unknown>>()
export function rememberOrderRequest(id_quotation: number, sending: Promise<unknown>): void {
  creating.set(id_quotation, sending)
  void sending.then(() => creating.delete(id_quotation))
}
/**
 * Loads the buyer's orders for a quotation. First waits for an order that is still being created, perhaps by a screen
 * that the buyer has left: if it were missing here, he could order the same goods twice without a warning.
 */
export async function askOrdersOfQuotation(id_quotation: number): Promise<ApiResponse<Order[]> | undefined> {
  await creating.get(id_quotation)
  return askOrdersOfQuotationNow(id_quotation)
}
/**
 * Like `askOrdersOfQuotation`, but doesn't wait for orders that are being created. For `createOrder`, which would
 * otherwise wait for its own request.
 */
export const askOrdersOfQuotationNow = (id_quotation: number) =>
  server.list<Order>(uri`/icorder/orders/quotation/${id_quotation}`)
/** Asks whether the seller's deposit covers an order that costs `fen`. `data` is 0 if the deposit is too low. */
export const askIsDepositEnough = (id_saler: number, fen: number) =>
  server.get<number>(uri`/icorder/is/deposit/enough/${id_saler}/${fen}`)

export const askAddresses = () => server.list<Address>('/company/address/list')
export const askAddress = (id: string) => server.get<Address | null>(uri`/company/address/${id}`)

// ---- Pictures ----

export const askPictures = (id_order: string) => server.list<OrderPicture>(uri`/icorder/pics/${id_order}`)
export const askPicturesOfGroup = (id_order: string, group: number) =>
  server.list<OrderPicture>(uri`/icorder/pics/${id_order}/${group}`)
/** Loads the picture that proves a bank transfer. `whose`: 1 for the buyer's payment, 9 for the platform's refund. */
export const askVoucher = (id_order: string, whose: 1 | 9) =>
  server.get<OrderPicture | null>(uri`/icorder/pic/${id_order}/${whose}`)

/** Uploads a picture to a free place of a group. If the response is lost but the place is taken, the upload worked. */
export const sendPicture = (id_order: string, group: number, place: number, picture: File) =>
  verifyIfLost(server.upload(uri`/icorder/picfile/${id_order}/${group}/${place}`, 'img', picture), () =>
    isPlaceTaken(id_order, group, place),
  )
export const deletePicture = (id_order: string, { p_group, p_index }: OrderPicture) =>
  verifyIfLost(
    server.post(uri`/icorder/delpic/${id_order}/${p_group}/${p_index}`),
    async () => (await isPlaceTaken(id_order, p_group, p_index)) === false,
  )

/** Returns whether a place in a group of pictures is taken; undefined if the group can't be loaded. */
async function isPlaceTaken(id_order: string, group: number, place: number): Promise<boolean | undefined> {
  const response: ApiResponse<OrderPicture[]> | undefined = await askPicturesOfGroup(id_order, group)
  return response?.res === 's' ? response.data?.some(({ p_index }) => Number(p_index) === Number(place)) : undefined
}
