import { expect, test } from 'vitest'
import type { LoadedOrderLine } from './order_lines'
import { deliveryTerms } from './terms'

test.each([
  [
    'the longest delivery time and the highest free-shipping limit count',
    90_000,
    [
      { day_delivery: 3, limit_freepost: 500 },
      { day_delivery: '15', limit_freepost: '1000' },
    ],
    '15天',
    '到付',
  ],
  [
    'a line whose quotation is not loaded is ignored',
    90_000,
    [undefined, { day_delivery: 3, limit_freepost: 0 }],
    '3天',
    '包邮',
  ],
  ['without any quotation, both texts are "-"', 90_000, [undefined], '-', '-'],
  ['a list in place of a quotation counts as missing data', 90_000, [[null]], '-', '-'],
])('%s', (_, fen, quotations, days, freight) => {
  const lines = quotations.map((order_details) => ({ order_details }) as unknown as LoadedOrderLine)
  expect(deliveryTerms(lines, fen)).toEqual({ days, freight })
})
