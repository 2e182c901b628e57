import { msStillInFlight } from '../../shell/lost_responses'
import { CLOSED, CREATED, DONE, FAILED, type ParsedBankResult, PROCESSING, WANTS_CODE } from './result'

/**
 * The state of a payment or top-up, concluded from the bank's response to a status query. The query can overtake a payment
 * (or SMS code) that was sent before it, and then the bank reports the status before that. So the app may conclude "never
 * arrived" only when the payment or code can't be on its way any more. The first matching line of this table applies:
 *
 *     the bank reports          nothing was sent    it may be on its way    it can't be any more
 *     no payment                none                unclear                 none
 *     the same as before        -                   unclear                 payment: none, code: lost
 *     a created payment         unclear             unclear                 unclear
 *     that it needs the code    code                code                    code
 *     a payment in progress     works               works                   works
 *     a finished payment        done                done                    done
 *     a failed or closed one    failed              failed                  failed
 *
 * "The same as before" a code was sent means: a created payment, or one that needs the code.
 */
export type PaymentState = 'none' | 'unclear' | 'lost' | 'code' | 'works' | 'done' | 'failed'

/** A payment, or the SMS code for one, that was sent to the bank and has no response yet. */
export interface SentToBank {
  since: number
  /** For a payment: the status that the bank reported before it, from `idAndStatus`. Undefined for an SMS code. */
  before?: string
}
export const idAndStatus = ({ id, status }: ParsedBankResult): string => `${id} ${status}`

const STATES: Record<string, PaymentState> = {
  [WANTS_CODE]: 'code',
  [PROCESSING]: 'works',
  [DONE]: 'done',
  [FAILED]: 'failed',
  [CLOSED]: 'failed',
}

/** Concludes the payment state from a status response. `queriedAt`: when the status was requested, in ms since 1970. */
export function paymentState(result: ParsedBankResult, sent?: SentToBank, queriedAt = Date.now()): PaymentState {
  const { notFound, status } = result
  const reported = notFound ? 'none' : (STATES[status] ?? 'unclear')
  if (!sent) return reported
  const isCode = sent.before === undefined
  const isSame = isCode ? [CREATED, WANTS_CODE].includes(status) : idAndStatus(result) === sent.before
  if (!notFound && !isSame) return reported
  if (msStillInFlight(sent, queriedAt)) return 'unclear'
  return isCode && !notFound ? 'lost' : 'none'
}
