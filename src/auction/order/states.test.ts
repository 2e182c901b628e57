/*
 * Pins down `sideOf` for ids given as text or numbers, a company on both sides, and no company.
 */
import { expect, test } from 'vitest'
import { sideOf } from './states'

test.each([
  ['77', 5, 77, 'buyer'],
  ['77', 77, '77', 'seller'],
  ['77', 5, 6, undefined],
  ['', 0, '', undefined],
])(
  'company %s is on this side of an order with seller %s and buyer %s: %s',
  (own, id_company_sales, id_company_buyer, side) =>
    expect(sideOf({ id_company_sales, id_company_buyer }, own)).toBe(side),
)
