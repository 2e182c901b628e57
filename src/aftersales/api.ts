import { mapIfSuccess, verifyIfLost } from '../shell/lost_responses'
import { type ApiResponse, server, uri } from '../shell/server'
import { askInvoiceDetails, makeOrderCheck } from '../trade/order/api'
import type { Dispute, Ruling } from '../trade/order/record'
import { checkState, isDisputed, isReturnSent, legacyState, makeReachedCheck, type Side } from '../trade/order/state'

// Requests about returns, disputes and invoices. Functions named `ask…` only read; the others change data.

// ---- Returned goods ----

export const agreeToReturn = (id: string) =>
  verifyIfLost(
    server.post(uri`/icorder/agree/return/${id}`),
    makeOrderCheck('seller', id, makeReachedCheck('returnAgreed')),
  )
export const sendReturn = (id: string) =>
  verifyIfLost(
    server.post(uri`/icorder/send/return/${id}`),
    makeOrderCheck('buyer', id, makeReachedCheck('returnSent')),
  )
/**
 * Confirms that the seller has his goods back. If the buyer paid by bank transfer, the order keeps its state until he
 * has his money; meanwhile, `state_payment` shows that the refund is on its way.
 */
export const receiveReturn = (id: string) =>
  verifyIfLost(
    server.post(uri`/icorder/receive/return/${id}`),
    makeOrderCheck('seller', id, (order) => !isReturnSent(order) || order.state_payment > 0),
  )
/**
 * Loads the refund of an order that was paid by bank transfer. There is no `data` until the refund begins.
 * `state_payment`: 2 on its way, 3 arrived.
 */
export const askRefund = (id: string) => server.get<{ state_payment: number } | null>(uri`/icorder/bank/payment/${id}`)

// ---- Disputes ----

/** Loads all disputes about an order, oldest first. */
export const askDisputes = (id: string) => server.list<Dispute>(uri`/icorder/dispute/list/${id}`)
/** Loads the dispute that the buyer opened before he confirmed receipt. */
export const askBuyerDispute = (id: string) => server.get<Dispute | null>(uri`/icorder/dispute/get/${id}`)
/**
 * Loads the photos of all disputes about an order, not only the buyer's. The buyer's photos have an `index_pic` from 1
 * to 4, the seller's a higher one.
 */
export const askBuyerDisputePhotos = (id: string) =>
  server.list<{ index_pic: number; name_pic: string }>(uri`/icorder/dispute/pics/${id}`)
/** Loads the disputes that the seller opened, against a return request or about the returned goods. */
export const askSellerDisputes = (id: string) => server.list<Dispute>(uri`/icorder/dispute/get/saler/${id}`)
export const askRuling = (id: string) => server.get<Ruling | null>(uri`/icorder/arbition/result/${id}`)

/**
 * Opens a dispute. `type` is sent only if the seller opens it: 2 against a return request, 3 about the returned goods.
 */
export const openDispute = (side: Side, id_order: string, detail: string, type: string) =>
  verifyIfLost(
    side === 'buyer'
      ? server.post('/icorder/dispute', { id_order, detail })
      : server.post('/icorder/saler/dispute', { id_order, detail, type }),
    makeOrderCheck(side, id_order, makeReachedCheck('disputedByBuyer')),
    undefined,
    { changeKey: `dispute ${id_order}` }, // otherwise, a retry with a changed text would count as a second dispute
  )
/**
 * Returns a check for `verifyIfLost`, which finds out after a lost response whether the dispute was withdrawn. If the
 * order went to arbitration instead, the check returns false.
 */
const makeWithdrawalCheck = (side: Side, id: string) =>
  makeOrderCheck(
    side,
    id,
    (order) => !isDisputed(order) && legacyState(order) !== 'disputed' && checkState(order.state_order),
  )
export const withdrawDispute = (id: string) =>
  verifyIfLost(server.post(uri`/icorder/cancel/dispute/${id}`), makeWithdrawalCheck('buyer', id))
export const withdrawSellerDispute = (id: string) =>
  verifyIfLost(server.post(uri`/icorder/cancel/dispute/saller/${id}`), makeWithdrawalCheck('seller', id))

// ---- Invoices ----

/** The company to which an invoice is made out. */
export interface InvoiceApplicant {
  name_company: string
  bank: string
  bank_no: string
  tel: string
  tax_no: string
  addr_company: string
}
/**
 * Requests an invoice. `type_tax` 1: the buyer's invoice for the goods of an order. 2: the seller's invoice for the
 * fees that the platform charged him. The servers fill in the amount (`money`).
 */
const sendApplicant = (
  applicant: InvoiceApplicant,
  purpose: { type_tax: 1; id_applicant: string; id_order: string } | { type_tax: 2 },
) => server.post('/icorder/tax/create/detail', { ...applicant, money: '', ...purpose })

export const requestInvoice = (applicant: InvoiceApplicant, order: { id_applicant: string; id_order: string }) =>
  verifyIfLost(sendApplicant(applicant, { type_tax: 1, ...order }), async () =>
    mapIfSuccess(await askInvoiceDetails(order.id_order), (asked) => !!asked && isSameApplicant(asked, applicant)),
  )
const isSameApplicant = (asked: Partial<InvoiceApplicant>, applicant: InvoiceApplicant) =>
  (Object.keys(applicant) as (keyof InvoiceApplicant)[]).every((name) => String(asked[name] ?? '') === applicant[name])

/**
 * Loads the sum of all service fees for which the seller hasn't requested an invoice yet, in fen. This endpoint reports
 * success in `msg` instead of `res`.
 */
export async function askUninvoicedFees(): Promise<ApiResponse<number> | undefined> {
  const response = await server.get<number>('/icorder/tax/service/money')
  return response?.msg === 's' ? { ...response, res: 's' } : response
}
/**
 * Requests one invoice for all service fees for which the seller hasn't requested one yet. `open`: the sum of these
 * fees before the request. If the response is lost, the sum is loaded again: 0 means that the request has worked.
 */
export const requestFeeInvoice = (applicant: InvoiceApplicant, open: number | null | undefined) =>
  verifyIfLost(sendApplicant(applicant, { type_tax: 2 }), async () =>
    mapIfSuccess(await askUninvoicedFees(), (left) => !!open && Number(left) === 0),
  )

/** Delivers an invoice to the buyer, as a link. `id_tax` is the id of the buyer's invoice details, not of the order. */
export const sendInvoiceLink = (id_tax: number, tax_link: string) =>
  server.get(uri`/icorder/tax/upload/tax/link/${id_tax}`, { tax_link })
export const uploadInvoicePicture = (id_order: string, picture: File) =>
  server.upload(uri`/icorder/tax/upload/tax/${id_order}`, 'img', picture)
