import { msStillInFlight } from '../../shell/lost_responses'
import { CLOSED, CREATED, DONE, FAILED, type ParsedBankResult, PROCESSING, WANTS_CODE } from './result'

/**
 * The state of a payment or top-up, derived from the bank's response to a status query. If a payment or SMS code was sent and
 * not answered, the request can still reach the bank up to 20 s later. Until then, an unchanged bank status doesn't prove that
 * the request was lost. The first matching row applies:
 *
 *     bank status             all answered    unanswered for up to 20 s    unanswered for longer
 *     no payment              none            unclear                      none
 *     unchanged               -               unclear                      payment: none, SMS code: lost
 *     created                 unclear         unclear                      unclear
 *     waiting for SMS code    code            code                         code
 *     in progress             works           works                        works
 *     finished                done            done                         done
 *     failed or closed        failed          failed                       failed
 *
 * After an SMS code was sent, "created" and "waiting for SMS code" count as unchanged.
 */
export type PaymentState = 'none' | 'unclear' | 'lost' | 'code' | 'works' | 'done' | 'failed'

/** A payment, or the SMS code for one, that was sent to the bank and has no response yet. */
export interface SentToBank {
  since: number
  /** For a payment: the bank's status before it was sent, as text from `idAndStatus`. For an SMS code: undefined. */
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

/** Derives the payment state from the bank's status. `queriedAt`: when the status was requested, in ms since 1970. */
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
