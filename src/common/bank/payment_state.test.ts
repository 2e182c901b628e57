import { expect, test } from 'vitest'
import { idAndStatus, paymentState } from './payment_state'
import { parseBankResult } from './result'

const says = (status: string, id = 5) =>
  parseBankResult({ res: 's', data: { code: 2000, status, id, paymentWay: '10' } })!
const NONE = parseBankResult({ res: 's', data: { code: '-1' } })!
/** Sent so many seconds ago; the last payment before it had failed. */
const sent = (seconds: number, before?: string) => ({ since: Date.now() - seconds * 1_000, before })
const FORMER = says('40', 4)

test.each([
  // The bank's word, and what it means when nothing was sent, for a payment after 19 and 21 seconds, and for a code.
  ['knows of none', NONE, ['none', 'unclear', 'none', 'unclear', 'none']],
  ['tells of the payment before', FORMER, ['failed', 'unclear', 'none', 'failed', 'failed']],
  ['has begun nothing yet', says('10'), ['unclear', 'unclear', 'unclear', 'unclear', 'lost']],
  ['wants the code', says('21'), ['code', 'code', 'code', 'unclear', 'lost']],
  ['is at work', says('20'), ['works', 'works', 'works', 'works', 'works']],
  ['has paid', says('30'), ['done', 'done', 'done', 'done', 'done']],
  ['has failed', says('40'), ['failed', 'failed', 'failed', 'failed', 'failed']],
  ['has closed it', says('50'), ['failed', 'failed', 'failed', 'failed', 'failed']],
])('the bank %s', (_, word, means) => {
  const before = idAndStatus(FORMER)
  const all = [undefined, sent(19, before), sent(21, before), sent(19), sent(21)]
  expect(all.map((one) => paymentState(word, one))).toEqual(means)
})

test('an answer that has hung tells how things stood when the bank was asked', () => {
  expect(paymentState(says('21'), sent(30), Date.now() - 15_000)).toBe('unclear')
})
