import { expect, test } from 'vitest'
import { idAndStatus, paymentState } from './payment_state'
import { parseBankResult } from './result'

const bankResult = (status: string, id = 5) =>
  parseBankResult({ res: 's', data: { code: 2000, status, id, paymentWay: '10' } })!
const NOT_FOUND = parseBankResult({ res: 's', data: { code: '-1' } })!
/** A payment or SMS code sent `seconds` ago. `before`: the bank's status before the payment; undefined for an SMS code. */
const sent = (seconds: number, before?: string) => ({ since: Date.now() - seconds * 1_000, before })
const FORMER = bankResult('40', 4)

test.each([
  // Each row: what the bank reports, and the expected states in five cases. 1: all requests have a response. 2 and 3: a
  // payment was sent 19 s or 21 s ago, without a response. 4 and 5: an SMS code was sent 19 s or 21 s ago, without one.
  ['no payment', NOT_FOUND, ['none', 'unclear', 'none', 'unclear', 'none']],
  ['the payment before this one', FORMER, ['failed', 'unclear', 'none', 'failed', 'failed']],
  ['a created payment', bankResult('10'), ['unclear', 'unclear', 'unclear', 'unclear', 'lost']],
  ['a payment that waits for its SMS code', bankResult('21'), ['code', 'code', 'code', 'unclear', 'lost']],
  ['a payment in progress', bankResult('20'), ['works', 'works', 'works', 'works', 'works']],
  ['a finished payment', bankResult('30'), ['done', 'done', 'done', 'done', 'done']],
  ['a failed payment', bankResult('40'), ['failed', 'failed', 'failed', 'failed', 'failed']],
  ['a closed payment', bankResult('50'), ['failed', 'failed', 'failed', 'failed', 'failed']],
])('a request counts as lost only after 20 s without any effect at the bank: %s', (_, result, expected) => {
  const before = idAndStatus(FORMER)
  const all = [undefined, sent(19, before), sent(21, before), sent(19), sent(21)]
  expect(all.map((one) => paymentState(result, one))).toEqual(expected)
})

test('how long ago a code was sent is measured when the bank status is requested, not when the response arrives', () => {
  expect(paymentState(bankResult('21'), sent(30), Date.now() - 15_000)).toBe('unclear')
})
