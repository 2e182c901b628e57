import { expect, test } from 'vitest'
import { feeOf, parseBankResult } from './result'

test.each([
  [1_000, '10', 5],
  [1_667, '10', 5],
  [1_850, '10', 6],
  [10_000, '10', 30],
  [12_345, '10', 37],
  [9_999_999_999, '10', 30_000_000],
  [10_000, '00', 0],
  [10_000, '20', 1_200],
])('a payment of %i fen by payment way %s costs a fee of %i fen', (fen, way, fee) => expect(feeOf(fen, way)).toBe(fee))

test('codes of the bank are read as text even if it sends numbers, and a refused response has no result', () => {
  const read = (data: object) => parseBankResult({ res: 's', data })
  expect(read({ code: 2000, status: 30, id: 7 })).toMatchObject({
    answered: true,
    notFound: false,
    status: '30',
    id: 7,
  })
  expect(read({ code: '-1' })).toMatchObject({ answered: false, notFound: true, status: '', message: '' })
  const none = [undefined, { res: 'f', data: {} }, { res: 's' }, { res: 's', data: null }] as const
  expect(none.map((answer) => parseBankResult(answer))).toEqual([undefined, undefined, undefined, undefined])
})
