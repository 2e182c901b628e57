import { $counter } from '../../common/money'
import { settings } from '../../settings'
import {
  aiServer,
  type Answer,
  at,
  connect,
  ctx,
  type HeaderSet,
  insist,
  type Options,
  server,
} from '../../shell/server'

type Id = number | string

/** One attempt to pay for something that the platform sells. Amounts are in 1/1,000 yuan. */
export interface PaymentRecord {
  id_payment: Id
  id_ref?: Id
  money?: number
  /** 2: paid, once there is a `pay_no` too. */
  state_pay?: number
  /** The same of the consulting fee. */
  pay_flag?: Id
  /** What the AI service has in their place. 3: paid. */
  state?: Id
  pay_no?: string
  ltm_pay?: number
  ltm_expire?: number
  id_use?: number
}

export interface Sale {
  /** The AI service sells it, by a record that is payment and order in one. */
  ai?: true
  /** Path word of the payment record, and of the question about it where that is another. */
  kind: string
  query?: string
  /** What WeChat says is being paid for, unless the purchase says so itself. */
  body?: string
  /** How `total_fee` counts the price: see `FEES`. The others send none. */
  fee?: keyof typeof FEES
  /** Sends the device's public address. */
  address?: true
  /** Sends the amount with the payment record. */
  money?: true
  /** Its thing is bought once for good. The payment stays known, for the thing's own record may lag behind it. */
  single?: true
  /** One of its things is enough, whichever: who has just paid for one isn't sold another. */
  alone?: true
  /** Covering its screen ends the questions whether it has been paid, and not only closing it. */
  shy?: true
  /** Asks once whether it has been paid; otherwise again and again, every so many milliseconds. */
  once?: true
  pace?: number
  /** Another way to learn that it has been paid, by what is bought. */
  also?: { pace: number; ask: (item: Id) => Promise<Answer<Partial<PaymentRecord> | null> | undefined> }
  header?: HeaderSet
  /** Tells what the server says against the question. */
  loud?: true
  /** The server can want the thing to be ordered anew before it is paid. */
  renews?: true
}

const FEES = {
  /** Whole yuan, cut down. */
  yuan: (price: number) => Math.trunc(price / 1_000),
  /** Yuan with their fen. */
  fen: (price: number) => $counter.numToFixed(price, 1_000, 2),
  /** 1/1,000 yuan, as it is. */
  milli: (price: number) => price,
}

/** Everything that is paid through WeChat. */
export const SALES = {
  companyCoins: { kind: 'recharge', body: '平台充值', fee: 'yuan', money: true, shy: true },
  ownCoins: { kind: 'user/recharge', body: '平台充值', fee: 'yuan', shy: true },
  storePackage: { kind: 'icshop', fee: 'milli', address: true, alone: true },
  storeDeposit: { kind: 'icshop', fee: 'yuan' },
  priceIndex: { kind: 'icquery', body: '购买查价套餐', fee: 'milli', address: true },
  prospecting: { kind: 'epcorder', query: 'epc', body: '购买拓客套餐', fee: 'milli', address: true, money: true },
  auctionService: { kind: 'serv', single: true, once: true },
  consulting: {
    kind: 'consult',
    body: '平台咨询服务费',
    single: true,
    pace: 5_000,
    also: { pace: 2_000, ask: (id_order) => askConsultingFee(id_order) },
    header: 'cookie',
    loud: true,
    renews: true,
  },
  beans: { ai: true, kind: 'serv', body: 'AI充值', fee: 'fen', once: true },
} satisfies Record<string, Sale>

export type SaleName = keyof typeof SALES

const serverOf = ({ ai }: Sale) => (ai ? aiServer : server)

/** The server has agreed, and given nothing to pay with. */
export const NONE = '创建支付失败，请重新点击支付'

// ---- What is paid is ordered first, each thing in its own way ----

export const orderCompanyCoins = (plan: Id) =>
  server.post<{ id: Id; money: number }>(at`/company/balance/create/recharge/log/${plan}`)
export const orderOwnCoins = (plan: Id) => server.post<{ id_payment: Id }>(at`/user/balance/payment/create/${plan}`)

/** A membership or a deposit as it is to be paid. */
export interface FeePayment {
  id_payment: Id
  id_use?: number
  /** 1, together with `ltm_pay`: it is settled already, by a coupon. */
  pay_no?: Id
  ltm_pay?: number
}
export const orderStoreFee = (fee: Id) => server.get<FeePayment>(at`/icshop/create/payment/${fee}`)
/** The last payment of a company for its store, as long as nobody has read its receipt. */
export const askLastStorePayment = (id_company: Id) =>
  insist(() => server.get<PaymentRecord | null>(at`/anon/icshop/last/panyment/${id_company}`))

export const orderPriceIndex = (plan: Id) => server.post<{ id_order: Id }>('/icpq/order/create', String(plan))
export const orderProspecting = (plan: Id) => server.post<{ id_order: Id }>(at`/epcorder/create/${plan}`)

/** On the AI service the order is its own payment. */
export const orderBeans = (paySetMealId: Id) => aiServer.post<{ id: Id }>('/payment/create', { paySetMealId })

/** What the platform takes before the buyer of a lot may confirm. */
export interface ConsultingFee {
  id: Id
  /** In 1/1,000 yuan, whatever the order's currency. */
  money: number
  /** 2: paid. */
  pay_flag?: Id
}
const FORM: Options = { header: 'cookie', type: 'form' }
export const askConsultingFee = (id_order: Id) =>
  server.get<ConsultingFee | null>(at`/consult/payment/${id_order}`, {}, FORM)
/** Has it reckoned, also anew. */
export const orderConsulting = (id_order: Id) =>
  server.post<ConsultingFee>(at`/consult/order/${id_order}/add/2`, undefined, FORM)

// ---- Then all go the same way ----

/** What a thing's order tells of its payment. */
export type Ordered = Partial<PaymentRecord> & { id_ref: Id }

/** Begins a payment for what has been ordered. */
export function makePayment(name: SaleName, { id_ref, money }: Ordered) {
  const { kind, header, money: told }: Sale = SALES[name]
  const record = { id_ref, money: told && money }
  return server.post<PaymentRecord>(at`/payment/create/${{ asIs: kind }}/payment`, record, { header })
}

/** Asks for what WeChat wants to be opened with. `price` is in 1/1,000 yuan, `address` the device's. */
export function askPrepay(
  name: SaleName,
  { id_payment }: PaymentRecord,
  { body, price = 0, address }: { body?: string; price?: number; address: string },
) {
  const sale: Sale = SALES[name]
  return serverOf(sale).post<Prepay>('/wechat/pay/getapp', {
    body: body ?? sale.body,
    out_trade_no: id_payment,
    spbill_create_ip: sale.address && address,
    total_fee: sale.fee && FEES[sale.fee](price),
  })
}

/** How a payment stands. Its record is missing in `data` when the server knows of none. */
export function askPayment(name: SaleName, out_trade_no: Id) {
  const sale: Sale = SALES[name]
  const { kind, query = kind, header } = sale
  const asked = { type: 'APP', out_trade_no }
  // With the cookie line alone, the servers are asked as by a form.
  const options: Options = { header, type: header && 'form' }
  return serverOf(sale).get<PaymentRecord | null>(at`/wechat/pay/query/${{ asIs: query }}`, asked, options)
}

export function isPaid(payment: Partial<PaymentRecord> | null | undefined, { ai }: Partial<Sale> = {}): boolean {
  const { state, state_pay, pay_no, pay_flag } = payment ?? {}
  if (ai) return Number(state) === 3
  return Number(pay_flag) === 2 || (state_pay === 2 && !!pay_no)
}

/** What a receipt tells of a payment; nothing while the server doesn't answer or refuses. */
export async function askReceipt(id_payment: string): Promise<PaymentRecord | undefined> {
  const answer = await server.get<PaymentRecord>(at`/payment/get/${id_payment}`)
  return answer?.res === 's' ? answer.data : undefined
}

/** The device's public address as the look-up service sees it; empty when it doesn't answer. */
export async function askAddress(): Promise<string> {
  const service = connect(settings.addressService || `${ctx}/public/address`)
  return (await service.get<never, { query?: string }>('', {}, { header: 'none' }))?.query ?? ''
}

export interface Prepay {
  appid: string
  nonce_str: string
  mch_id: string
  prepay_id: string
  time: Id
  sign: string
}

/** What WeChat Pay wants to be opened with. The server has signed it. */
export const wechatOrder = ({ appid, nonce_str, mch_id, prepay_id, time, sign }: Prepay) => ({
  appid,
  noncestr: nonce_str,
  package: 'Sign=WXPay',
  partnerid: mch_id,
  prepayid: prepay_id,
  timestamp: time,
  sign,
})
