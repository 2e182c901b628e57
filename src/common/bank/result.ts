import type { ApiResponse } from '../../shell/server'
import { $counter } from '../money'

/** The partner bank's result for a payment, top-up, withdrawal or card. It is the `data` of a successful response. */
export interface BankResult {
  /** "2000": the bank accepted the request, and `status` is valid. "-1": the bank has no such payment or card. */
  code?: string | number
  status?: string | number
  message?: string
  txSN?: string
  bindingTxSN?: string
  bankAccountType?: string | number
  paymentWay?: string
  pageURL?: string
  id?: string | number
  availableVeriCount?: number
  /** The deposit that remains in the e-account after a release, in fen. */
  deposit?: number
}

/** Status codes of payments, top-ups and withdrawals. `DONE` and `FAILED` are also used when a card is bound. */
export const CREATED = '10'
export const PROCESSING = '20'
export const WANTS_CODE = '21'
export const DONE = '30'
export const FAILED = '40'
export const CLOSED = '50'

export interface ParsedBankResult extends Omit<BankResult, 'code' | 'status' | 'paymentWay' | 'message'> {
  /** The bank has no such payment or card. */
  notFound: boolean
  /** The bank processed the request. Only then does `status` count; otherwise, `message` gives the reason. */
  answered: boolean
  /** Converted to a string, because the bank sometimes sends a number. */
  status: string
  paymentWay: string
  message: string
}

/** Returns the bank's result from a response, or nothing if the response has none. */
export function parseBankResult(response: ApiResponse<BankResult | null> | undefined): ParsedBankResult | undefined {
  const result = response?.res === 's' && !response.response_status ? response.data : undefined
  if (!result || typeof result !== 'object') return undefined
  const code = String(result.code ?? '')
  return {
    ...result,
    notFound: code === '-1',
    answered: code === '2000',
    status: String(result.status ?? ''),
    paymentWay: String(result.paymentWay ?? ''),
    message: String(result.message ?? ''),
  }
}

/** Returns the payer's fee for a payment, in fen. `paymentWay`: "00" balance, "10" bank card, "20" online banking. */
export function feeOf(fen: number, paymentWay: string): number {
  if (paymentWay === '20') return 1_200
  return paymentWay === '10' ? Math.max(5, $counter.numToFixed(fen * 3, 1_000, 0)) : 0
}
