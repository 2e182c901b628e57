import { $counter } from '../../common/money'
import { settings } from '../../settings'
import {
  aiServer,
  type ApiResponse,
  createClient,
  ctx,
  type HeaderSet,
  type RequestOptions,
  retryOnce,
  server,
  uri,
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

export interface SaleDefinition {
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
  sendsIpAddress?: true
  /** Sends the amount with the payment record. */
  sendsAmount?: true
  /** Its thing is bought once for good. The payment stays known, for the thing's own record may lag behind it. */
  boughtOnce?: true
  /** One of its things is enough, whichever: who has just paid for one isn't sold another. */
  anyOneIsEnough?: true
  /** Covering its screen ends the questions whether it has been paid, and not only closing it. */
  endsWhenCovered?: true
  /** Asks once whether it has been paid; otherwise again and again, every so many milliseconds. */
  checkedOnce?: true
  pollMs?: number
  /** Another way to learn that it has been paid, by what is bought. */
  secondCheck?: { pollMs: number; ask: (item: Id) => Promise<ApiResponse<Partial<PaymentRecord> | null> | undefined> }
  header?: HeaderSet
  /** Tells what the server says against the question. */
  showsRefusal?: true
  /** The server can want the thing to be ordered anew before it is paid. */
  mayNeedNewOrder?: true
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
export const SALE_DEFINITIONS = {
  companyCoins: { kind: 'recharge', body: '平台充值', fee: 'yuan', sendsAmount: true, endsWhenCovered: true },
  ownCoins: { kind: 'user/recharge', body: '平台充值', fee: 'yuan', endsWhenCovered: true },
  storePackage: { kind: 'icshop', fee: 'milli', sendsIpAddress: true, anyOneIsEnough: true },
  storeDeposit: { kind: 'icshop', fee: 'yuan' },
  priceIndex: { kind: 'icquery', body: '购买查价套餐', fee: 'milli', sendsIpAddress: true },
  prospecting: {
    kind: 'epcorder',
    query: 'epc',
    body: '购买拓客套餐',
    fee: 'milli',
    sendsIpAddress: true,
    sendsAmount: true,
  },
  auctionService: { kind: 'serv', boughtOnce: true, checkedOnce: true },
  consulting: {
    kind: 'consult',
    body: '平台咨询服务费',
    boughtOnce: true,
    pollMs: 5_000,
    secondCheck: { pollMs: 2_000, ask: (id_order) => askConsultingFee(id_order) },
    header: 'cookie',
    showsRefusal: true,
    mayNeedNewOrder: true,
  },
  beans: { ai: true, kind: 'serv', body: 'AI充值', fee: 'fen', checkedOnce: true },
} satisfies Record<string, SaleDefinition>

export type SaleName = keyof typeof SALE_DEFINITIONS

const serverOf = ({ ai }: SaleDefinition) => (ai ? aiServer : server)

/** The server has agreed, and given nothing to pay with. */
export const PAYMENT_NOT_CREATED = '创建支付失败，请重新点击支付'

// ---- What is paid is ordered first, each thing in its own way ----

export const createCompanyCoinsOrder = (plan: Id) =>
  server.post<{ id: Id; money: number }>(uri`/company/balance/create/recharge/log/${plan}`)
export const createOwnCoinsOrder = (plan: Id) =>
  server.post<{ id_payment: Id }>(uri`/user/balance/payment/create/${plan}`)

/** A membership or a deposit as it is to be paid. */
export interface StoreFeePayment {
  id_payment: Id
  id_use?: number
  /** 1, together with `ltm_pay`: it is settled already, by a coupon. */
  pay_no?: Id
  ltm_pay?: number
}
export const createStoreFeeOrder = (fee: Id) => server.get<StoreFeePayment>(uri`/icshop/create/payment/${fee}`)
/** The last payment of a company for its store, as long as nobody has read its receipt. */
export const askLastStorePayment = (id_company: Id) =>
  retryOnce(() => server.get<PaymentRecord | null>(uri`/anon/icshop/last/panyment/${id_company}`))

export const createPriceIndexOrder = (plan: Id) => server.post<{ id_order: Id }>('/icpq/order/create', String(plan))
export const createProspectingOrder = (plan: Id) => server.post<{ id_order: Id }>(uri`/epcorder/create/${plan}`)

/** On the AI service the order is its own payment. */
export const createBeansOrder = (paySetMealId: Id) => aiServer.post<{ id: Id }>('/payment/create', { paySetMealId })

/** What the platform takes before the buyer of a lot may confirm. */
export interface ConsultingFee {
  id: Id
  /** In 1/1,000 yuan, whatever the order's currency. */
  money: number
  /** 2: paid. */
  pay_flag?: Id
}
const FORM: RequestOptions = { header: 'cookie', type: 'form' }
export const askConsultingFee = (id_order: Id) =>
  server.get<ConsultingFee | null>(uri`/consult/payment/${id_order}`, {}, FORM)
/** Has it reckoned, also anew. */
export const createConsultingOrder = (id_order: Id) =>
  server.post<ConsultingFee>(uri`/consult/order/${id_order}/add/2`, undefined, FORM)

// ---- Then all go the same way ----

/** What a thing's order tells of its payment. */
export type OrderedItem = Partial<PaymentRecord> & { id_ref: Id }

/** Begins a payment for what has been ordered. */
export function createPayment(name: SaleName, { id_ref, money }: OrderedItem) {
  const { kind, header, sendsAmount: told }: SaleDefinition = SALE_DEFINITIONS[name]
  const record = { id_ref, money: told && money }
  return server.post<PaymentRecord>(uri`/payment/create/${{ asIs: kind }}/payment`, record, { header })
}

/** Asks for what WeChat wants to be opened with. `price` is in 1/1,000 yuan, `address` the device's. */
export function askPrepay(
  name: SaleName,
  { id_payment }: PaymentRecord,
  { body, price = 0, address }: { body?: string; price?: number; address: string },
) {
  const sale: SaleDefinition = SALE_DEFINITIONS[name]
  return serverOf(sale).post<Prepay>('/wechat/pay/getapp', {
    body: body ?? sale.body,
    out_trade_no: id_payment,
    spbill_create_ip: sale.sendsIpAddress && address,
    total_fee: sale.fee && FEES[sale.fee](price),
  })
}

/** How a payment stands. Its record is missing in `data` when the server knows of none. */
export function askPayment(name: SaleName, out_trade_no: Id) {
  const sale: SaleDefinition = SALE_DEFINITIONS[name]
  const { kind, query = kind, header } = sale
  const asked = { type: 'APP', out_trade_no }
  // With the cookie line alone, the servers are asked as by a form.
  const options: RequestOptions = { header, type: header && 'form' }
  return serverOf(sale).get<PaymentRecord | null>(uri`/wechat/pay/query/${{ asIs: query }}`, asked, options)
}

export function isRecordPaid(
  payment: Partial<PaymentRecord> | null | undefined,
  { ai }: Partial<SaleDefinition> = {},
): boolean {
  const { state, state_pay, pay_no, pay_flag } = payment ?? {}
  if (ai) return Number(state) === 3
  return Number(pay_flag) === 2 || (state_pay === 2 && !!pay_no)
}

/** What a receipt tells of a payment; nothing while the server doesn't answer or refuses. */
export async function askReceipt(id_payment: string): Promise<PaymentRecord | undefined> {
  const response = await server.get<PaymentRecord>(uri`/payment/get/${id_payment}`)
  return response?.res === 's' ? response.data : undefined
}

/** The device's public address as the look-up service sees it; empty when it doesn't answer. */
export async function askPublicIp(): Promise<string> {
  const service = createClient(settings.ipAddressService || `${ctx}/public/address`)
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
export const toWechatOrder = ({ appid, nonce_str, mch_id, prepay_id, time, sign }: Prepay) => ({
  appid,
  noncestr: nonce_str,
  package: 'Sign=WXPay',
  partnerid: mch_id,
  prepayid: prepay_id,
  timestamp: time,
  sign,
})
