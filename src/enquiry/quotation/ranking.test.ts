import { expect, test } from 'vitest'
import type { EnquiryLine, Quotation } from '../../trade/quotation/record'
import { rankQuotations, sortQuotations } from './ranking'

const lines = [
  { id: 1, batch_no: '2024+' },
  { id: 2, batch_no: '2023+' },
] as EnquiryLine[]
const quotation = (id: string, price: number, batch_no = '2024+', line = 1, qty_unit = 1) =>
  ({ id, price, batch_no, id_enquiry_detail: line, qty_unit }) as unknown as Quotation
const names = (list: Quotation[]) => list.map(({ id }) => id).join('')

test('quotations with the wanted batch come first, then those with the lower price', () => {
  const ranked = rankQuotations(lines, [
    quotation('A', 10_000, '2021+'),
    quotation('B', 12_000),
    quotation('C', 11_000),
  ])
  expect(names(ranked)).toBe('CBA')
  expect([1, 2, 0].map((order) => names(sortQuotations(ranked, order)))).toEqual(['ACB', 'BCA', 'CBA'])
})

test('of two equal prices the later quotation comes first, and a quotation without a price never overtakes others', () => {
  const none = quotation('0', 0)
  expect(names(rankQuotations(lines, [quotation('A', 5), none, quotation('B', 5)]))).toBe('BA0')
  expect(names(rankQuotations(lines, [none, quotation('A', 5)]))).toBe('0A')
})

test('quotations for the main part number come first, then those for replacements, then those for unknown lines', () => {
  const given = [quotation('R', 1, '2023+', 2), quotation('X', 1, '2024+', 9), quotation('M', 9)]
  expect(names(rankQuotations(lines, given))).toBe('MRX')
})

test('prices per thousand pieces are compared by their price per piece', () => {
  expect(names(rankQuotations(lines, [quotation('A', 300), quotation('B', 200_000, '2024+', 1, 2)]))).toBe('BA')
})
