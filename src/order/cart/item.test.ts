import { expect, test } from 'vitest'
import { itemTotal, numberChange } from './item'

const list = [
  { min_qty: 100, max_qty: 499, price: 12_345 },
  { min_qty: '500', max_qty: '2000', price: 2_900 },
]
const item = { list, stock: 1_000, stock_withhold: 400, qty_unit: 1, min_buy: 200, min_unit: 50 }

test.each([
  [50, '您的购买数量不能少于100'],
  [601, '该商品最大库存数量600'],
  [150, '您的购买数量必须大于等于最小订单数'],
  [225, '您的购买数量必须是最小包装的倍数'],
  [NaN, '您的购买数量必须是最小包装的倍数'],
  [600, undefined],
])('for a quantity of %s, the error is: %s', (quantity, error) => expect(numberChange(item, quantity)).toBe(error))

test('the last price tier and the stock limit a quantity; the stock is in pieces, even if the quantity is in thousands', () => {
  const plenty = { ...item, stock: 9_000_000 }
  expect([2_000, 2_050].map((quantity) => numberChange(plenty, quantity))).toEqual([
    undefined,
    '您的购买数量不能多于2000',
  ])
  expect(numberChange({ ...item, stock: 300_400, qty_unit: 2 }, 350)).toBe('该商品最大库存数量300')
})

test('the total price has no floating-point error, is rounded down to whole fen, and is 0 outside of the price tiers', () => {
  const priced = (price: number) => ({ list: [{ min_qty: 1, max_qty: 10, price }] })
  expect([itemTotal(priced(12_345), 3), itemTotal(priced(2_900), 1), itemTotal(priced(2_900), 11)]).toEqual([
    370, 29, 0,
  ])
})
