import { mapIfSuccess, verifyIfLost } from '../shell/lost_responses'
import { type ApiResponse, server, uri } from '../shell/server'
import { askInvoiceDetails, makeOrderCheck } from '../trade/order/api'
import type { Dispute, Ruling } from '../trade/order/record'
import { checkState, hasReached, isDisputed, isReturnSent, legacyState, type Side } from '../trade/order/state'

// What is asked about returns, disputes and invoices. `ask…` only reads; everything else changes something.

// ---- Returns ----

export const agreeToReturn = (id: string) =>
  verifyIfLost(server.post(uri`/icorder/agree/return/${id}`), makeOrderCheck('seller', id, hasReached('returnAgreed')))
export const sendReturn = (id: string) =>
  verifyIfLost(server.post(uri`/icorder/send/return/${id}`), makeOrderCheck('buyer', id, hasReached('returnSent')))
/** What comes after it depends on how the order was paid; in any case it no longer waits for its goods. */
export const receiveReturn = (id: string) =>
  verifyIfLost(
    server.post(uri`/icorder/receive/return/${id}`),
    makeOrderCheck('seller', id, (order) => !isReturnSent(order) || order.state_payment > 0),
  )
/** Where the money of a transfer stands on its way back; nothing as long as nobody has sent it. */
export const askRefund = (id: string) => server.get<{ state_payment: number } | null>(uri`/icorder/bank/payment/${id}`)

// ---- Disputes ----

/** Everything that was disputed, in its sequence. */
export const askDisputes = (id: string) => server.list<Dispute>(uri`/icorder/dispute/list/${id}`)
/** What the buyer has complained about before he had the goods, with his photos (places 1 to 4) and the seller's. */
export const askBuyerDispute = (id: string) => server.get<Dispute | null>(uri`/icorder/dispute/get/${id}`)
export const askBuyerDisputePhotos = (id: string) =>
  server.list<{ index_pic: number; name_pic: string }>(uri`/icorder/dispute/pics/${id}`)
/** What the seller has against a return. */
export const askSellerDisputes = (id: string) => server.list<Dispute>(uri`/icorder/dispute/get/saler/${id}`)
export const askRuling = (id: string) => server.get<Ruling | null>(uri`/icorder/arbition/result/${id}`)

/** A seller says what it is against, by the type of a dispute. */
export const openDispute = (side: Side, id_order: string, detail: string, type: string) =>
  verifyIfLost(
    side === 'buyer'
      ? server.post('/icorder/dispute', { id_order, detail })
      : server.post('/icorder/saler/dispute', { id_order, detail, type }),
    makeOrderCheck(side, id_order, hasReached('disputedByBuyer')),
    undefined,
    { changeKey: `dispute ${id_order}` }, // who has found better words since can't dispute it twice
  )
/** Not by the platform, which may have taken it up meanwhile. */
const isOver = (side: Side, id: string) =>
  makeOrderCheck(
    side,
    id,
    (order) => !isDisputed(order) && legacyState(order) !== 'disputed' && checkState(order.state_order),
  )
export const withdrawDispute = (id: string) =>
  verifyIfLost(server.post(uri`/icorder/cancel/dispute/${id}`), isOver('buyer', id))
export const withdrawSellerDispute = (id: string) =>
  verifyIfLost(server.post(uri`/icorder/cancel/dispute/saller/${id}`), isOver('seller', id))

// ---- Invoices ----

/** The company that an invoice is for. */
export interface InvoiceApplicant {
  name_company: string
  bank: string
  bank_no: string
  tel: string
  tax_no: string
  addr_company: string
}
/** Whose invoice it is: 1 the buyer's of an order, 2 the seller's of his fees. The servers know the amount. */
const sendApplicant = (
  applicant: InvoiceApplicant,
  whose: { type_tax: 1; id_applicant: string; id_order: string } | { type_tax: 2 },
) => server.post('/icorder/tax/create/detail', { ...applicant, money: '', ...whose })

export const requestInvoice = (applicant: InvoiceApplicant, order: { id_applicant: string; id_order: string }) =>
  verifyIfLost(sendApplicant(applicant, { type_tax: 1, ...order }), async () =>
    mapIfSuccess(await askInvoiceDetails(order.id_order), (asked) => !!asked && saysSame(asked, applicant)),
  )
const saysSame = (asked: Partial<InvoiceApplicant>, applicant: InvoiceApplicant) =>
  (Object.keys(applicant) as (keyof InvoiceApplicant)[]).every((name) => String(asked[name] ?? '') === applicant[name])

/** The fees that no invoice has been asked for, over all orders, in fen. This endpoint says in `msg` that it went well. */
export async function askUninvoicedFees(): Promise<ApiResponse<number> | undefined> {
  const response = await server.get<number>('/icorder/tax/service/money')
  return response?.msg === 's' ? { ...response, res: 's' } : response
}
/** For so many fen: what has been asked for is no longer open. */
export const requestFeeInvoice = (applicant: InvoiceApplicant, open: number | null | undefined) =>
  verifyIfLost(sendApplicant(applicant, { type_tax: 2 }), async () =>
    mapIfSuccess(await askUninvoicedFees(), (left) => !!open && Number(left) === 0),
  )

/** A link belongs to the buyer's request, a picture to the order. */
export const sendInvoiceLink = (id_tax: number, tax_link: string) =>
  server.get(uri`/icorder/tax/upload/tax/link/${id_tax}`, { tax_link })
export const uploadInvoicePicture = (id_order: string, picture: File) =>
  server.upload(uri`/icorder/tax/upload/tax/${id_order}`, 'img', picture)
