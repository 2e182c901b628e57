import { type BankResult, CREATED, WANTS_CODE } from '../common/bank/result'
import { verifyAddedIfLost, verifyIfLost } from '../shell/lost_responses'
import { type ApiResponse, listOf, server, uri } from '../shell/server'
import { askOwnCompany, NOT_KNOWN } from '../shell/signed_in_user'
import { deliverPendingPurchases } from '../trade/payment/payment_delivery'
import { coinBadge, type CoinEntry, type CoinPlan } from './coins/coins'
import { type Movement, TOP_UP, WITHDRAWAL } from './statements/movement'

// What is asked about money. `ask…` only reads; everything else changes something.

// ---- The e-account at the partner bank. Amounts are in fen ----

export interface Account {
  balance: number
  /** Held for the store: who wants to quote needs 500,000 of it. */
  deposit: number
  /** Paid by buyers who have not received their goods yet. */
  frozenAmount: number
  /** "15" and "20" pay from the balance. */
  userType: string
}

const amount = (given: unknown) => Number(given) || 0

/** The e-account of who is signed in; without `data` he has none. */
export async function askAccount(): Promise<ApiResponse<Account | null> | undefined> {
  const response = await server.get<Partial<Account> | null>('/zjpay/eaccount')
  const { balance, deposit, frozenAmount, userType } = response?.data ?? {}
  const account = {
    balance: amount(balance),
    deposit: amount(deposit),
    frozenAmount: amount(frozenAmount),
    userType: String(userType ?? ''),
  }
  return response && { ...response, data: response.data && account }
}

/** The whole deposit goes into the balance. */
export const releaseDeposit = () =>
  verifyIfLost(server.post<BankResult>('/zjpay/unfreeze/deposit'), async () => {
    const account = (await askAccount())?.data
    return account?.deposit === 0 && { deposit: 0 }
  })

/**
 * Begins a top-up by card. Nothing moves before its code has been given: so any of the same sum from the same card that
 * still waits for one will do.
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

// ---- Statements ----

/** How the server is asked for each kind of movement, by the place that `log_index` names. */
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
/** What has been given back of a payment. */
export const askPaymentRefund = (id: Movement['id']) =>
  server.post<{ amount: number; splitAmount: number; createTime: number }>(uri`/zjpay/refund/${id}`)

/** The newest of a kind, however far behind the phone's clock is. */
async function askLatest(log_index: number): Promise<ApiResponse<Movement[]> | undefined> {
  const query = { currentPage: 1, pageSize: 10, ltmStart: 0, ltmEnd: Date.UTC(2100, 0) }
  const response = await askMovements(log_index, query)
  return response && { ...response, data: response.res === 's' ? listOf(response.data?.list) : undefined }
}
export const askWithdrawals = () => askLatest(WITHDRAWAL)
/** `rowsBefore` are the newest until then, where they are known. `confirmResend`: see `verifyIfLost`. */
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

// ---- Kalvo币, in 1/1,000 yuan ----

/** What is left of them; `state` 1 while somebody works on a withdrawal. */
export interface CoinBalance {
  money: number
  state: number
}

/** The coins of a company, which its members spend, and those of a person. What he has paid for is in them. */
export const askCompanyCoins = () =>
  deliverPendingPurchases('companyCoins').then(() => server.get<CoinBalance>('/company/balance/check'))
export const askOwnCoins = () =>
  deliverPendingPurchases('ownCoins').then(() => server.get<CoinBalance>('/user/balance/get'))

/** No direction is asked for before the user has chosen one. */
export interface CoinQuery {
  currentPage: number
  pageSize: number
  type_change: number | undefined
  ltm_start: number | ''
  ltm_end: number | ''
}
export const askCoinLog = (of: 'company' | 'user', query: CoinQuery) =>
  server.post<{ list?: CoinEntry[]; totalCount?: number; totalPage?: number }>(uri`/${of}/balance/logs`, { ...query })

/** What the company has paid for refreshes lately. The log tells the sums, and not for which listings. */
export async function askRefreshPayments(): Promise<ApiResponse<CoinEntry[]> | undefined> {
  const query = { currentPage: 1, pageSize: 15, type_change: 2, ltm_start: '', ltm_end: '' } as const
  const log = await askCoinLog('company', query)
  const refreshes = () => listOf(log?.data?.list).filter(({ val_desc }) => coinBadge(val_desc) === '刷')
  return log && { ...log, data: log.res === 's' ? refreshes() : undefined }
}

/** What coins can be bought, for a company or for oneself. */
export const askCoinPlans = (company: boolean) =>
  server.list<CoinPlan>(uri`/${company ? 'company' : 'user'}/balance/recharge/money/list`)

/** Gives all of one's own coins to the company; `had` is how many there were. */
export const moveCoinsToCompany = (had: number | undefined) =>
  verifyIfLost(server.put('/user/balance/combine'), async () => {
    const left = await askOwnCoins()
    return !!had && left?.res === 's' && !Number(left.data?.money)
  })

// ---- The former bank ----

/** 1 a person, 2 his company. */
export type CardOwner = 1 | 2

/** A card is bound by an application that somebody reviews. */
export interface CardApplication {
  /** 2 in review, -1 refused, 4 or 5 bound. */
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

/** Under what name a card of theirs stands; nothing while that can't be known. */
export async function askCardOwnerName(owner: CardOwner): Promise<string | undefined> {
  if (owner === 2) {
    const company = await askOwnCompany()
    return company === NOT_KNOWN ? undefined : company?.company_name
  }
  const response = await server.get<{ name?: string } | null>('/identify/user')
  return response?.res === 's' ? response.data?.name : undefined
}

/** The payment password of an account there. */
export const sendPaymentPasswordCode = (id: string) => server.post(uri`/elec/reset/smscode/${id}`)
export const setPaymentPassword = (given: {
  password: string
  sms_code: string
  phone: string
  id: string
  type: string
}) => server.post('/elec/reset/psw', given)
