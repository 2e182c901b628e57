import { orArrived, tells } from '../shell/changes'
import { type Answer, at, server } from '../shell/server'
import { askTax, orderSays } from '../trade/order/api'
import type { Dispute, Ruling } from '../trade/order/record'
import { checkState, earlierState, hasBeen, isDisputed, isReturnSent, type Side } from '../trade/order/state'

// What is asked about returns, disputes and invoices. `ask…` only reads; everything else changes something.

// ---- Returns ----

export const agreeToReturn = (id: string) =>
  orArrived(server.post(at`/icorder/agree/return/${id}`), orderSays('seller', id, hasBeen('returnAgreed')))
export const sendReturn = (id: string) =>
  orArrived(server.post(at`/icorder/send/return/${id}`), orderSays('buyer', id, hasBeen('returnSent')))
/** What comes after it depends on how the order was paid; in any case it no longer waits for its goods. */
export const receiveReturn = (id: string) =>
  orArrived(
    server.post(at`/icorder/receive/return/${id}`),
    orderSays('seller', id, (order) => !isReturnSent(order) || order.state_payment > 0),
  )
/** Where the money of a transfer stands on its way back; nothing as long as nobody has sent it. */
export const askRefund = (id: string) => server.get<{ state_payment: number } | null>(at`/icorder/bank/payment/${id}`)

// ---- Disputes ----

/** Everything that was disputed, in its sequence. */
export const askDisputes = (id: string) => server.list<Dispute>(at`/icorder/dispute/list/${id}`)
/** What the buyer has complained about before he had the goods, with his photos (places 1 to 4) and the seller's. */
export const askComplaint = (id: string) => server.get<Dispute | null>(at`/icorder/dispute/get/${id}`)
export const askComplaintPhotos = (id: string) =>
  server.list<{ index_pic: number; name_pic: string }>(at`/icorder/dispute/pics/${id}`)
/** What the seller has against a return. */
export const askObjections = (id: string) => server.list<Dispute>(at`/icorder/dispute/get/saler/${id}`)
export const askRuling = (id: string) => server.get<Ruling | null>(at`/icorder/arbition/result/${id}`)

/** A seller says what it is against, by the type of a dispute. */
export const openDispute = (side: Side, id_order: string, detail: string, type: string) =>
  orArrived(
    side === 'buyer'
      ? server.post('/icorder/dispute', { id_order, detail })
      : server.post('/icorder/saler/dispute', { id_order, detail, type }),
    orderSays(side, id_order, hasBeen('disputedByBuyer')),
    undefined,
    { same: `dispute ${id_order}` }, // who has found better words since can't dispute it twice
  )
/** Not by the platform, which may have taken it up meanwhile. */
const isOver = (side: Side, id: string) =>
  orderSays(
    side,
    id,
    (order) => !isDisputed(order) && earlierState(order) !== 'disputed' && checkState(order.state_order),
  )
export const withdrawDispute = (id: string) =>
  orArrived(server.post(at`/icorder/cancel/dispute/${id}`), isOver('buyer', id))
export const withdrawObjection = (id: string) =>
  orArrived(server.post(at`/icorder/cancel/dispute/saller/${id}`), isOver('seller', id))

// ---- Invoices ----

/** The company that an invoice is for. */
export interface Applicant {
  name_company: string
  bank: string
  bank_no: string
  tel: string
  tax_no: string
  addr_company: string
}
/** Whose invoice it is: 1 the buyer's of an order, 2 the seller's of his fees. The servers know the amount. */
const sendApplicant = (
  applicant: Applicant,
  whose: { type_tax: 1; id_applicant: string; id_order: string } | { type_tax: 2 },
) => server.post('/icorder/tax/create/detail', { ...applicant, money: '', ...whose })

export const requestInvoice = (applicant: Applicant, order: { id_applicant: string; id_order: string }) =>
  orArrived(sendApplicant(applicant, { type_tax: 1, ...order }), async () =>
    tells(await askTax(order.id_order), (asked) => !!asked && saysSame(asked, applicant)),
  )
const saysSame = (asked: Partial<Applicant>, applicant: Applicant) =>
  (Object.keys(applicant) as (keyof Applicant)[]).every((name) => String(asked[name] ?? '') === applicant[name])

/** The fees that no invoice has been asked for, over all orders, in fen. This endpoint says in `msg` that it went well. */
export async function askFees(): Promise<Answer<number> | undefined> {
  const answer = await server.get<number>('/icorder/tax/service/money')
  return answer?.msg === 's' ? { ...answer, res: 's' } : answer
}
/** For so many fen: what has been asked for is no longer open. */
export const requestFeeInvoice = (applicant: Applicant, open: number | null | undefined) =>
  orArrived(sendApplicant(applicant, { type_tax: 2 }), async () =>
    tells(await askFees(), (left) => !!open && Number(left) === 0),
  )

/** A link belongs to the buyer's request, a picture to the order. */
export const deliverLink = (id_tax: number, tax_link: string) =>
  server.get(at`/icorder/tax/upload/tax/link/${id_tax}`, { tax_link })
export const deliverPicture = (id_order: string, picture: File) =>
  server.upload(at`/icorder/tax/upload/tax/${id_order}`, 'img', picture)
