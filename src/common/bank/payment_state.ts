import { msStillInFlight } from '../../shell/lost_responses'
import { CLOSED, CREATED, DONE, FAILED, type ParsedBankResult, PROCESSING, WANTS_CODE } from './result'

/**
 * What the bank's word means for a payment or a top-up. A question can overtake what was sent before it: then the bank tells
 * how things stood until then, and that means "never arrived" only once nothing can be on its way any more. Of these lines
 * the first one that fits holds:
 *
 *     the bank                 nothing was sent    it can be on its way    it can't any more
 *     knows of none            none                unclear                 none
 *     says the same as before  -                   unclear                 none; of a code: lost
 *     has begun nothing        unclear             unclear                 unclear
 *     wants a code             code                code                    code
 *     is at work               works               works                   works
 *     has the money            done                done                    done
 *     has ended it without     failed              failed                  failed
 */
export type PaymentState = 'none' | 'unclear' | 'lost' | 'code' | 'works' | 'done' | 'failed'

/** What has gone to the bank and has no answer: a payment, or the code for one. */
export interface SentToBank {
  since: number
  /** What the bank had said last, by `idAndStatus`, before a payment. Before a code it has always asked for that. */
  before?: string
}
export const idAndStatus = ({ id, status }: ParsedBankResult): string => `${id} ${status}`

const MEANINGS: Record<string, PaymentState> = {
  [WANTS_CODE]: 'code',
  [PROCESSING]: 'works',
  [DONE]: 'done',
  [FAILED]: 'failed',
  [CLOSED]: 'failed',
}

/** `asked`: when the bank was asked. */
export function paymentState(word: ParsedBankResult, sent?: SentToBank, asked = Date.now()): PaymentState {
  const { notFound, status } = word
  const means = notFound ? 'none' : (MEANINGS[status] ?? 'unclear')
  if (!sent) return means
  const isCode = sent.before === undefined
  const isSame = isCode ? [CREATED, WANTS_CODE].includes(status) : idAndStatus(word) === sent.before
  if (!notFound && !isSame) return means
  if (msStillInFlight(sent, asked)) return 'unclear'
  return isCode && !notFound ? 'lost' : 'none'
}
