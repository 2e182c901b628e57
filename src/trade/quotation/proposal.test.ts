import { expect, test } from 'vitest'
import { matchesQuotation, proposalError, proposedPrice, zeroField } from './proposal'

test.each([
  ['', '', '请填写采购数量'],
  ['1.5', '1', '采购数量应为整数'],
  ['100', '', '请填写价格'],
  ['100', '0.12345', '单价不能超过四位小数'],
  ['0', '0', undefined, '请填写采购数量'],
  ['100', '0.0', undefined, '请填写价格'],
  ['100', 'abc', undefined, '请填写价格'],
  ['100', '0.0123', undefined, undefined],
  ['100', '￥1,200。5元', undefined, undefined],
])('checking quantity "%s" at price "%s" returns the right error', (quantity, price, fault, zeroError?) => {
  expect(proposalError({ quantity, price })?.[1]).toBe(fault)
  if (!fault) expect(zeroField({ quantity, price })?.[1]).toBe(zeroError)
})

test('a counter-offer matches the quotation only within its quantities and at one of its prices', () => {
  const list = [
    { min_qty: 1, max_qty: 99, price: 12_000 },
    { min_qty: '100', max_qty: '999', price: 11_000 },
  ]
  const offered = (quantity: string, price: string) => matchesQuotation(list, { quantity, price })
  expect([offered('50', '1.2000'), offered('50', '1.1'), offered('1000', '1.2'), offered('50', '1.15')]).toEqual([
    true,
    true,
    false,
    false,
  ])
  expect([proposedPrice({ quantity: '', price: '1.15' }), proposedPrice({ quantity: '', price: '0.0123' })]).toEqual([
    11_500, 123,
  ])
})
