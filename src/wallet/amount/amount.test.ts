import { expect, test } from 'vitest'
import { AMOUNT_RULE, yuanToFen } from './amount'

test.each([
  ['0.5', 50],
  ['0.01', 1],
  ['10', 1_000],
  ['19.99', 1_999],
  ['1.15', 115],
  ['99999999.99', 9_999_999_999],
])('%s yuan are %i fen', (typed, fen) => expect([AMOUNT_RULE.fits!.test(typed), yuanToFen(typed)]).toEqual([true, fen]))

test.each(['0', '0.00', '012', '1.234', '123456789', '1.', '.5', '-1', '1e3', ' 1'])(
  'the amount "%s" is refused',
  (typed) => expect(AMOUNT_RULE.fits!.test(typed)).toBe(false),
)

test('an amount with fractions of a fen is rounded to whole fen, halves up', () =>
  expect(['0.04', '0.035', '0.034'].map(yuanToFen)).toEqual([4, 4, 3]))
