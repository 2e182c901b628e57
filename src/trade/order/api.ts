import { verifyIfLost } from '../../shell/lost_responses'
import { type ApiResponse, server, uri } from '../../shell/server'
import type { Bargain, Enquiry, Quotation } from '../quotation/record'
import type { Address } from './address'
import type { InvoiceDetails, Order, OrderPicture, StateLog } from './record'
import { isReceived, type Side } from './state'

// What several rooms ask about orders. `ask…` only reads; everything else changes something.

/** How the servers spell the two sides in their paths. */
export const SIDE_IN_PATH: Record<Side, string> = { buyer: 'buyer', seller: 'saler' }

/** As one side of the trade sees it; who stands on the other gets none. */
export const askOrder = (side: Side, id: string) => server.get<Order>(uri`/icorder/${SIDE_IN_PATH[side]}/${id}`)

/** For `verifyIfLost`: whether the order itself shows that a change has happened. */
export const makeOrderCheck = (side: Side, id: string, has: (order: Order) => boolean) => async () => {
  const order = (await askOrder(side, id))?.data
  return order && has(order)
}

/** The buyer confirms that he has what he ordered. Nothing can be disputed after it. */
export const receiveGoods = (id: string) =>
  verifyIfLost(server.post(uri`/icorder/receive/${id}`), makeOrderCheck('buyer', id, isReceived))

export const askQuotation = (id: number) => server.get<Quotation>(uri`/get/quotation/${id}`)
/** The enquiry that a quotation answers, by the line that it was made for. */
export const askEnquiryOf = (id_enquiry_detail: number) =>
  server.get<Enquiry | null>(uri`/enquiry/get/by/detailId/${id_enquiry_detail}`)
export const askBargains = (id_order: string) => server.list<Bargain>(uri`/icorder/bargains/${id_order}`)
/** When the order came into a state, by that state's number. */
export const askStateLog = (id_order: string, state: number) =>
  server.get<StateLog | null>(uri`/icorder/log/${id_order}/${state}`)

/** What the buyer wants written on the invoice of an order; nothing until he has said so. */
export const askInvoiceDetails = (id_order: string) =>
  server.get<InvoiceDetails | null>(uri`/icorder/tax/${id_order}/detail`)

/** How long each step of an order may take, in milliseconds. They come as numbers or as text. */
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

// ---- Before an order is made ----

/** Orders on their way to the server, by their quotation. */
const making = new Map<number, Promise<unknown>>()
export function trackNewOrder(id_quotation: number, sending: Promise<unknown>): void {
  making.set(id_quotation, sending)
  void sending.then(() => making.delete(id_quotation))
}
/** The orders that the buyer has already made on a quotation; one that he has just left behind is waited for. */
export async function askOrdersOfQuotation(id_quotation: number): Promise<ApiResponse<Order[]> | undefined> {
  await making.get(id_quotation)
  return askOrdersWithoutWaiting(id_quotation)
}
/** The same for that order itself, which would wait for its own end. */
export const askOrdersWithoutWaiting = (id_quotation: number) =>
  server.list<Order>(uri`/icorder/orders/quotation/${id_quotation}`)
/** Whether the seller's deposit covers an order of so many fen; 0: it doesn't. */
export const askIsDepositEnough = (id_saler: number, fen: number) =>
  server.get<number>(uri`/icorder/is/deposit/enough/${id_saler}/${fen}`)

/** Those of the company. */
export const askAddresses = () => server.list<Address>('/company/address/list')
export const askAddress = (id: string) => server.get<Address | null>(uri`/company/address/${id}`)

// ---- Pictures ----

export const askPictures = (id_order: string) => server.list<OrderPicture>(uri`/icorder/pics/${id_order}`)
export const askPicturesOfGroup = (id_order: string, group: number) =>
  server.list<OrderPicture>(uri`/icorder/pics/${id_order}/${group}`)
/** What the buyer (1) and the platform (9) show of a transfer. */
export const askVoucher = (id_order: string, whose: 1 | 9) =>
  server.get<OrderPicture | null>(uri`/icorder/pic/${id_order}/${whose}`)

/** Into a place that is free: whatever stands in it then has arrived. */
export const sendPicture = (id_order: string, group: number, place: number, picture: File) =>
  verifyIfLost(server.upload(uri`/icorder/picfile/${id_order}/${group}/${place}`, 'img', picture), () =>
    holds(id_order, group, place),
  )
export const deletePicture = (id_order: string, { p_group, p_index }: OrderPicture) =>
  verifyIfLost(
    server.post(uri`/icorder/delpic/${id_order}/${p_group}/${p_index}`),
    async () => (await holds(id_order, p_group, p_index)) === false,
  )

/** Whether a picture stands in a place; nothing when nobody tells. */
async function holds(id_order: string, group: number, place: number): Promise<boolean | undefined> {
  const response: ApiResponse<OrderPicture[]> | undefined = await askPicturesOfGroup(id_order, group)
  return response?.res === 's' ? response.data?.some(({ p_index }) => Number(p_index) === Number(place)) : undefined
}
