import { type BankResult, CREATED, WANTS_CODE } from '../common/bank/result'
import { verifyAddedIfLost, verifyIfLost } from '../shell/lost_responses'
import { type ApiResponse, listOf, server, uri } from '../shell/server'
import { askOwnCompany, NOT_KNOWN } from '../shell/signed_in_user'
import { deliverPendingPurchases } from '../trade/payment/payment_delivery'
import { coinBadge, type CoinEntry, type CoinPlan } from './coins/coins'
import { type Movement, TOP_UP, WITHDRAWAL } from './statements/movement'

// Requests about money. Functions named `ask…` only read; all others change something.

// ---- The e-account (the company's account at the partner bank). Amounts are in fen ----

export interface Account {
  balance: number
  /** The deposit for the company's store. With less than 500,000 fen, the company can't send quotations. */
  deposit: number
  /** Money from buyers who haven't confirmed receipt of their goods yet. */
  frozenAmount: number
  /** Kind of account. "12": enterprise. "13": individual business. "15" and "20": may pay for orders from the balance. */
  userType: string
}

const toNumber = (given: unknown) => Number(given) || 0

/** Loads the e-account of the signed-in user's company. `data` is empty if there is none. */
export async function askAccount(): Promise<ApiResponse<Account | null> | undefined> {
  const response = await server.get<Partial<Account> | null>('/zjpay/eaccount')
  const { balance, deposit, frozenAmount, userType } = response?.data ?? {}
  const account = {
    balance: toNumber(balance),
    deposit: toNumber(deposit),
    frozenAmount: toNumber(frozenAmount),
    userType: String(userType ?? ''),
  }
  return response && { ...response, data: response.data && account }
}

/** Moves the whole deposit of the company's store to the balance of the e-account. */
export const releaseDeposit = () =>
  verifyIfLost(server.post<BankResult>('/zjpay/unfreeze/deposit'), async () => {
    const account = (await askAccount())?.data
    return account?.deposit === 0 && { deposit: 0 }
  })

/**
 * Starts a top-up by card. Money moves only after the user has entered the code from an SMS (`confirmTopUp`). So if the
 * response is lost, the app can safely continue any unconfirmed top-up of the same amount from the same card.
 */
export const beginTopUp = (topUp: { type: 0 | 1; amount: number; servFee: number; bindingTxSN: string }) =>
  verifyIfLost(
    server.post<BankResult>('/zjpay/deposit', {
      paymentWay: '10',
      ePaymentWay: '10',
      bankAccountType: '11',
      bankCardType: '10',
      bankID: '',
      bank_name: '',
      remark: '10',
      pageURL: '',
      ...topUp,
    }),
    async () => {
      const [last] = (await askLatest(TOP_UP))?.data ?? []
      const waits =
        [CREATED, WANTS_CODE].includes(String(last?.status)) &&
        last?.bindingTxSN === topUp.bindingTxSN &&
        Number(last.type) === topUp.type &&
        Number(last.amount) === topUp.amount + topUp.servFee
      return waits && { code: '2000', status: WANTS_CODE, paymentWay: '10', txSN: last.txSN }
    },
  )
export const confirmTopUp = (txSN: string, smsCode: string) =>
  server.post<BankResult>('/zjpay/deposit/sms', { txSN, smsCode })
export const askTopUp = (txSN: string) => server.post<BankResult>(uri`/zjpay/query/dw/${txSN}/4641`)

// ---- Statements (lists of payments, top-ups and withdrawals) ----

/** Path and `type` of the request for each statement. A statement's number (`log_index`) is its position in this list. */
const LISTS = [
  { path: '/zjpay/payment/list/1', type: 1 },
  { path: '/zjpay/payment/list/2', type: '' },
  { path: '/zjpay/deposit/list', type: '' },
  { path: '/zjpay/withdraw/list', type: '' },
  { path: '/zjpay/payment/list/1', type: 4 },
]
export interface MovementQuery {
  currentPage: number
  pageSize: number
  ltmStart: number
  ltmEnd: number
}
export function askMovements(log_index: number, query: MovementQuery) {
  const { path, type } = LISTS[log_index]!
  return server.post<{ totalPage?: number; list?: Movement[] }>(path, { ...query, type })
}
export const askPaymentRefund = (id: Movement['id']) =>
  server.post<{ amount: number; splitAmount: number; createTime: number }>(uri`/zjpay/refund/${id}`)

/**
 * Loads the newest entries of a statement. The end date lies far ahead: if the phone's clock is slow, today's date could
 * hide them.
 */
async function askLatest(log_index: number): Promise<ApiResponse<Movement[]> | undefined> {
  const query = { currentPage: 1, pageSize: 10, ltmStart: 0, ltmEnd: Date.UTC(2100, 0) }
  const response = await askMovements(log_index, query)
  return response && { ...response, data: response.res === 's' ? listOf(response.data?.list) : undefined }
}
export const askWithdrawals = () => askLatest(WITHDRAWAL)
/**
 * Withdraws money to a bank card. `rowsBefore`: the latest withdrawals so far, if known; they help to recognise the new
 * one if the response is lost. `confirmResend` asks the user whether to withdraw again if the outcome of an earlier try
 * is unknown.
 */
export const withdraw = (
  { amount, bindingTxSN }: { amount: number; bindingTxSN: string },
  rowsBefore: Movement[] | undefined,
  confirmResend: () => Promise<boolean>,
) =>
  verifyAddedIfLost(
    server.post<BankResult>('/zjpay/withdraw', { amount, arrivalType: '10', bindingTxSN }),
    {
      duplicateKey: `withdrawal ${amount} ${bindingTxSN}`,
      rowsBefore,
      ask: askWithdrawals,
      matches: ({ amount: paid, servFee = 0, bindingTxSN: to = bindingTxSN }) =>
        Number(paid) + Number(servFee) === amount && to === bindingTxSN,
    },
    { confirmResend },
  )

// ---- Coins (Kalvo币, which pay for the platform's services), in 1/1,000 yuan ----

/** `state` is 1 while the platform's staff are processing a withdrawal of these coins. */
export interface CoinBalance {
  money: number
  state: number
}

// Both functions first check pending payments, so that the balance includes coins that the user has just paid for.
export const askCompanyCoins = () =>
  deliverPendingPurchases('companyCoins').then(() => server.get<CoinBalance>('/company/balance/check'))
export const askOwnCoins = () =>
  deliverPendingPurchases('ownCoins').then(() => server.get<CoinBalance>('/user/balance/get'))

/** Filters for the entries of a coin balance. `type_change`: 1 for income, 2 for expenses, anything else for both. */
export interface CoinQuery {
  currentPage: number
  pageSize: number
  type_change: number | undefined
  ltm_start: number | ''
  ltm_end: number | ''
}
export const askCoinLog = (of: 'company' | 'user', query: CoinQuery) =>
  server.post<{ list?: CoinEntry[]; totalCount?: number; totalPage?: number }>(uri`/${of}/balance/logs`, { ...query })

/**
 * Loads the company's latest payments for refreshes, a service that moves a listing up in the search. The records contain
 * the amount, but not the listings.
 */
export async function askRefreshPayments(): Promise<ApiResponse<CoinEntry[]> | undefined> {
  const query = { currentPage: 1, pageSize: 15, type_change: 2, ltm_start: '', ltm_end: '' } as const
  const log = await askCoinLog('company', query)
  const refreshes = () => listOf(log?.data?.list).filter(({ val_desc }) => coinBadge(val_desc) === '刷')
  return log && { ...log, data: log.res === 's' ? refreshes() : undefined }
}

/** Loads the amounts of coins on sale: those for companies, or those for private users. */
export const askCoinPlans = (company: boolean) =>
  server.list<CoinPlan>(uri`/${company ? 'company' : 'user'}/balance/recharge/money/list`)

/**
 * Moves all of the user's own coins to his company. `had`: his balance before. If the response is lost, an empty balance
 * proves that the coins were moved, unless `had` was 0 or unknown.
 */
export const moveCoinsToCompany = (had: number | undefined) =>
  verifyIfLost(server.put('/user/balance/combine'), async () => {
    const left = await askOwnCoins()
    return !!had && left?.res === 's' && !Number(left.data?.money)
  })

// ---- The former partner bank: binding a card, and the payment password ----

/** Owner of a bank card. 1: the user. 2: his company. */
export type CardOwner = 1 | 2

/** An application to bind a card. The card is bound once the application is approved. */
export interface CardApplication {
  /** 2: in review. -1: refused. 4 and 5: approved, so the card is bound. */
  acct_status: number
  failure_msg?: string
}
export const askCardApplication = (owner: CardOwner) =>
  server.get<CardApplication | null>(uri`/bind/bank/processing/${owner}`)
export const applyForCard = (application: Record<string, unknown> & { owner_type: CardOwner }) =>
  verifyIfLost(server.post('/bind/bank/apply', application), async () => {
    const found = await askCardApplication(application.owner_type)
    return Number(found?.data?.acct_status) === 2
  })
export const sendCardCode = (phone: string) => server.get('/identify/get/smsCode', { phone })

/** Loads the name of the person or company whose card can be bound; `undefined` if it can't be loaded. */
export async function askCardOwnerName(owner: CardOwner): Promise<string | undefined> {
  if (owner === 2) {
    const company = await askOwnCompany()
    return company === NOT_KNOWN ? undefined : company?.company_name
  }
  const response = await server.get<{ name?: string } | null>('/identify/user')
  return response?.res === 's' ? response.data?.name : undefined
}

/** Makes the server send the SMS code that the user needs to set the payment password of his account (`id`). */
export const sendPaymentPasswordCode = (id: string) => server.post(uri`/elec/reset/smscode/${id}`)
export const setPaymentPassword = (given: {
  password: string
  sms_code: string
  phone: string
  id: string
  type: string
}) => server.post('/elec/reset/psw', given)
