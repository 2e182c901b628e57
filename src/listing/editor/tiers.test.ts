import { expect, test } from 'vitest'
import { tierError, tierOf, wholeNumber } from './tiers'

const typed = (quantity: string, price_cn = '', price_hk = '') => ({ quantity, price_cn, price_hk })
const oneTier = [{ quantity: 100, price_cn: 73_600, price_hk: 0 }]

test.each([
  [oneTier, typed('100', '7'), '输入的数量不能少于100'],
  [oneTier, typed('1000'), '您上一条输入了大陆价格，请保持一致'],
  [oneTier, typed('1000', '7', '1'), '您上一条未输入香港价格，请保持一致'],
  [oneTier, typed('1000', '7.36'), '输入的单价必须小于7.36'],
  [oneTier, typed('1000', '7.35996'), '输入的单价必须小于7.36'], // is rounded to 7.36, which isn't lower
  [oneTier, typed('', '7'), '请填写购买量'],
  [[{ quantity: 100, price_cn: 0, price_hk: 0 }], typed('1000', '1'), '您上一条未输入大陆价格，请保持一致'],
  [[{ quantity: 100, price_cn: 0, price_hk: 0 }], typed('1000', '0', '-1'), undefined],
  [oneTier, typed('1000', '6.98'), undefined],
  [[], typed(''), '请填写购买量'],
  [[], typed('0', '1'), '购买量必须大于0'],
  [[], typed('10', '7.36元左右'), '请输入正确的单价'], // not a number, but mustn't count as a price of 0
  [[], typed('10'), undefined], // sellers may leave the price open
])('with the tiers %j, adding %j gives the error %s', (tiers, next, words) =>
  expect(tierError(tiers, next)?.words).toBe(words),
)

test('prices are rounded to four decimals', () =>
  expect(tierOf(typed('10', '1.23456', '0.1'))).toEqual({ quantity: 10, price_cn: 12_346, price_hk: 1_000 }))

test.each([
  ['12.5', '125'],
  ['0.5', '5'],
  ['0', '0'],
  ['007', '007'],
  ['.', null],
  ['', ''],
])('a quantity typed as %j becomes %j', (text, whole) => expect(wholeNumber(text)).toBe(whole))
