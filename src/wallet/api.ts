import type { BankResult } from '../common/bank/result'
import { type Answer, server } from '../shell/server'
import { type Known, known } from '../shell/who'
import { arrived } from '../trade/payment/paid'
import type { CoinPlan } from './coins/coins'

/** The e-account at the partner bank. Amounts are in fen. */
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

/**
 * The e-account of who is signed in; `null`: he has none. For a tap that is to tell why it can't be had:
 * `askAccount((answer) => screen.took(answer))`.
 */
export async function askAccount(
  took = (answer: Answer | undefined) => answer?.res === 's',
): Promise<Known<Account | null>> {
  const answer = await server.get<Partial<Account> | null>('/zjpay/eaccount')
  return known(took(answer) ? answer : undefined, ({ data }) => {
    if (!data) return null
    const { balance, deposit, frozenAmount, userType } = data
    return {
      balance: amount(balance),
      deposit: amount(deposit),
      frozenAmount: amount(frozenAmount),
      userType: String(userType ?? ''),
    }
  })
}

/** A top-up by a bound card, in fen; `type` 1 goes into the deposit. Its code comes by text message. */
export const beginTopUp = (given: { type: 0 | 1; amount: number; servFee: number; bindingTxSN: string }) =>
  server.post<BankResult>('/zjpay/deposit', {
    ...given,
    paymentWay: '10',
    ePaymentWay: '10',
    bankAccountType: '11',
    bankCardType: '10',
    bankID: '',
    bank_name: '',
    remark: '10',
    pageURL: '',
  })
export const confirmTopUp = (txSN: string, smsCode: string) =>
  server.post<BankResult>('/zjpay/deposit/sms', { txSN, smsCode })
export const askTopUp = (txSN: string) => server.post<BankResult>(`/zjpay/query/dw/${txSN}/4641`)

/** What is left of Kalvo币, in 1/1,000 yuan; `state` 1 while somebody works on a withdrawal. */
export interface CoinBalance {
  money: number
  state: number
}

/** The coins of a company, which its members spend, and those of a person. What he has paid for is in them. */
export const askCompanyCoins = () =>
  arrived('companyCoins').then(() => server.get<CoinBalance>('/company/balance/check'))
export const askOwnCoins = () => arrived('ownCoins').then(() => server.get<CoinBalance>('/user/balance/get'))

/** What coins can be bought, for a company or for oneself. */
export const askCoinPlans = (company: boolean) =>
  server.get<CoinPlan[]>(`/${company ? 'company' : 'user'}/balance/recharge/money/list`)
