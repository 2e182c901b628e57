import { expect, test } from 'vitest'
import { bargainError } from './bargain_error'

test.each([
  ['', '1', '请填写采购数量'],
  ['0', '1', '请填写采购数量'],
  ['1.5', '1', '采购数量应为整数'],
  ['10', '', '请填写价格'],
  ['10', '0', '请填写价格'],
  ['101', '1.5', '当前商品数量100，请修改数量'],
  ['100', '1.2345', '单价不能超过两位小数，请重新修改单价'],
  ['100', '0.07', undefined],
])('for the quantity "%s" and the unit price "%s", the error is: %s', (quantity, price, refusal) =>
  expect(bargainError({ quantity, price }, 100)?.[1]).toBe(refusal),
)
