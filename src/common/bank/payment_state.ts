import { msStillInFlight } from '../../shell/lost_responses'
import { CLOSED, CREATED, DONE, FAILED, type ParsedBankResult, PROCESSING, WANTS_CODE } from './result'

/**
 * The state of a payment or top-up. It depends on the status that the bank reports, and on whether a request to the bank
 * (the payment itself or its SMS code) is open: it was sent, but the app has no response yet. An open request can reach the
 * bank up to 20 s after it was sent. Until then, an unchanged status doesn't prove that the request was lost.
 *
 *     status at the bank        no open request    open for up to 20 s    open for longer
 *     no such payment           none               unclear                none
 *     unchanged                 -                  unclear                payment: none, SMS code: lost
 *     created                   unclear            unclear                unclear
 *     waiting for SMS code      code               code                   code
 *     in progress               works              works                  works
 *     finished                  done               done                   done
 *     failed or closed          failed             failed                 failed
 *
 * The first matching row applies. If an SMS code is open, "created" and "waiting for SMS code" count as "unchanged".
 */
export type PaymentState = 'none' | 'unclear' | 'lost' | 'code' | 'works' | 'done' | 'failed'

/** An open request to the bank: a payment, or the SMS code that confirms one. `since`: the time of sending, in ms. */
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
