import type { ApiResponse } from '../../shell/server'
import { $counter } from '../money'

/** What the partner bank says about a payment, a top-up, a withdrawal or a card, inside an accepted answer. */
export interface BankResult {
  /** "2000": the bank answered and `status` means something; "-1": it knows of no such thing. */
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
  /** In fen: what is still held after a release of the deposit. */
  deposit?: number
}

/** How a payment, a top-up or a withdrawal stands. */
export const CREATED = '10'
export const PROCESSING = '20'
export const WANTS_CODE = '21'
export const DONE = '30'
export const FAILED = '40'
export const CLOSED = '50'

export interface ParsedBankResult extends Omit<BankResult, 'code' | 'status' | 'paymentWay' | 'message'> {
  /** The bank knows nothing of it. */
  notFound: boolean
  /** The bank took the request, and `status` tells how things stand; otherwise `message` says why not. */
  answered: boolean
  /** Always text: the bank sends numbers too. */
  status: string
  paymentWay: string
  message: string
}

/** Reads the bank's result out of an answer; nothing when there is none in it. */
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

/** In fen, what a payment costs whoever pays it: from the balance "00", by a card "10", by online banking "20". */
export function feeOf(fen: number, paymentWay: string): number {
  if (paymentWay === '20') return 1_200
  return paymentWay === '10' ? Math.max(5, $counter.numToFixed(fen * 3, 1_000, 0)) : 0
}
