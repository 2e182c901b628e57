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
  /** The payment is paid if this is 2 and `pay_no` is set. */
  state_pay?: number
  /** Only for the consulting fee, which the winner of an auction lot pays to the platform. 2: paid. */
  pay_flag?: Id
  /** Only for beans, the AI assistant's currency, which have no `state_pay`. 3: paid. */
  state?: Id
  pay_no?: string
  ltm_pay?: number
  ltm_expire?: number
  id_use?: number
}

export interface SaleDefinition {
  /** True if the AI service sells this. It has no separate payment records: the order is also the payment. */
  ai?: true
  /** Part of the URL that creates the payment. `query` replaces it in the URL that queries the payment. */
  kind: string
  query?: string
  /** Default product name on WeChat's payment page. `Purchase.body` can set another one. */
  body?: string
  /** Key of the function in `FEES` that converts the price to `total_fee`. If undefined, `total_fee` isn't sent. */
  fee?: keyof typeof FEES
  /** The request that prepares the payment in WeChat must contain the device's public IP address. */
  sendsIpAddress?: true
  /** The request that creates the payment must contain the amount. */
  sendsAmount?: true
  /**
   * Each item can be bought only once. The device keeps the payment of a bought item for good, so that the app doesn't
   * charge again while the server still reports the item as unpaid.
   */
  boughtOnce?: true
  /** The items are alternatives, e.g. store memberships: a user who has just paid for one isn't charged for another. */
  anyOneIsEnough?: true
  /** If another screen covers the paying screen, polling for the payment ends. In other sales it only pauses. */
  endsWhenCovered?: true
  /** After the user has paid in WeChat, the app queries the payment once, instead of polling every `pollMs` milliseconds. */
  checkedOnce?: true
  pollMs?: number
  /** Another request that is polled at the same time, because its response may show earlier that the item is paid. */
  secondCheck?: { pollMs: number; ask: (item: Id) => Promise<ApiResponse<Partial<PaymentRecord> | null> | undefined> }
  header?: HeaderSet
  /**
   * If the server refuses to report the payment's state, the user sees why. In other sales, he only sees that the app is
   * still waiting.
   */
  showsRefusal?: true
  /** The server may refuse to take money for the existing order. The app then creates a new order. */
  mayNeedNewOrder?: true
}

const FEES = {
  /** Whole yuan, rounded down. */
  yuan: (price: number) => Math.trunc(price / 1_000),
  /** Yuan with two decimals. */
  fen: (price: number) => $counter.numToFixed(price, 1_000, 2),
  /** In 1/1,000 yuan, like `price` itself. */
  milli: (price: number) => price,
}

/** Everything that users can buy through WeChat Pay. */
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

/** Error text for a successful response that contains no order or payment. */
export const PAYMENT_NOT_CREATED = '创建支付失败，请重新点击支付'

// ---- Creating the order: each sale has its own request ----

export const createCompanyCoinsOrder = (plan: Id) =>
  server.post<{ id: Id; money: number }>(uri`/company/balance/create/recharge/log/${plan}`)
export const createOwnCoinsOrder = (plan: Id) =>
  server.post<{ id_payment: Id }>(uri`/user/balance/payment/create/${plan}`)

/** The payment for a store's membership or deposit. */
export interface StoreFeePayment {
  id_payment: Id
  id_use?: number
  /** If this is 1 and `ltm_pay` is set, a coupon has already paid the fee. */
  pay_no?: Id
  ltm_pay?: number
}
export const createStoreFeeOrder = (fee: Id) => server.get<StoreFeePayment>(uri`/icshop/create/payment/${fee}`)
/** Loads a company's last payment for its store, unless its receipt was already opened (`takeReceipt`). */
export const askLastStorePayment = (id_company: Id) =>
  retryOnce(() => server.get<PaymentRecord | null>(uri`/anon/icshop/last/panyment/${id_company}`))

export const createPriceIndexOrder = (plan: Id) => server.post<{ id_order: Id }>('/icpq/order/create', String(plan))
export const createProspectingOrder = (plan: Id) => server.post<{ id_order: Id }>(uri`/epcorder/create/${plan}`)

/** Creates an order for beans, the AI assistant's currency. The id of the order is also the id of the payment. */
export const createBeansOrder = (paySetMealId: Id) => aiServer.post<{ id: Id }>('/payment/create', { paySetMealId })

/** The platform's fee, which the winner of a lot pays before he can confirm the purchase. */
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
/**
 * Makes the server calculate the consulting fee of an auction order. If the server no longer accepts money for that fee,
 * call this again to get a new one.
 */
export const createConsultingOrder = (id_order: Id) =>
  server.post<ConsultingFee>(uri`/consult/order/${id_order}/add/2`, undefined, FORM)

// ---- Paying: the same requests for all sales ----

/** An order that the user can pay now. `id_payment` is set if its payment record already exists. */
export type OrderedItem = Partial<PaymentRecord> & { id_ref: Id }

export function createPayment(name: SaleName, { id_ref, money }: OrderedItem) {
  const { kind, header, sendsAmount }: SaleDefinition = SALE_DEFINITIONS[name]
  const record = { id_ref, money: sendsAmount && money }
  return server.post<PaymentRecord>(uri`/payment/create/${{ asIs: kind }}/payment`, record, { header })
}

/** Loads the signed data for opening WeChat Pay. `price`: in 1/1,000 yuan. `address`: the device's public IP address. */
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

/** Loads the record that shows whether a payment is paid. `data` can be empty as long as it isn't. */
export function askPayment(name: SaleName, out_trade_no: Id) {
  const sale: SaleDefinition = SALE_DEFINITIONS[name]
  const { kind, query = kind, header } = sale
  const params = { type: 'APP', out_trade_no }
  // Requests with the header set "cookie" must also have the content type of a form.
  const options: RequestOptions = { header, type: header && 'form' }
  return serverOf(sale).get<PaymentRecord | null>(uri`/wechat/pay/query/${{ asIs: query }}`, params, options)
}

export function isRecordPaid(
  payment: Partial<PaymentRecord> | null | undefined,
  { ai }: Partial<SaleDefinition> = {},
): boolean {
  const { state, state_pay, pay_no, pay_flag } = payment ?? {}
  if (ai) return Number(state) === 3
  return Number(pay_flag) === 2 || (state_pay === 2 && !!pay_no)
}

/** Loads a paid payment for its receipt, which the server then counts as read. Returns `undefined` after an error. */
export async function takeReceipt(id_payment: string): Promise<PaymentRecord | undefined> {
  const response = await server.get<PaymentRecord>(uri`/payment/get/${id_payment}`)
  return response?.res === 's' ? response.data : undefined
}

/** Returns the device's public IP address, or '' if the look-up service doesn't respond. */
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

/** Converts the server's signed prepay data to the fields that WeChat Pay expects. */
export const toWechatOrder = ({ appid, nonce_str, mch_id, prepay_id, time, sign }: Prepay) => ({
  appid,
  noncestr: nonce_str,
  package: 'Sign=WXPay',
  partnerid: mch_id,
  prepayid: prepay_id,
  timestamp: time,
  sign,
})
