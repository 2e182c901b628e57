import { expect, test } from 'vitest'
import { bidError, lowerBid, nextPrice, parsePrice, raiseBid } from './rules'

const rules = { money_start: 10_000, money_step: 500, is_unit_price: 0, amount_goods: 1_000_000 }
const perPiece = { ...rules, is_unit_price: 1 }

const TYPED: [typed: string, price: number | undefined][] = [
  ['64.1', 64_100],
  ['1.005', 1_005],
  ['12.', 12_000],
  ['.5', 500],
  ['12.5000', 12_500],
  ['12.5001', 12_500.5],
  ['9007199254.741', 9_007_199_254_741],
  ['￥1,200。5元', 1_200_500],
  ...['', '.', '1,5', '-3', '1e5', '0x10', '十二'].map((typed): [string, undefined] => [typed, undefined]),
]
test.each(TYPED)('the typed price "%s" is parsed as %s thousandths', (typed, price) =>
  expect(parsePrice(typed)).toBe(price),
)

test.each([
  { typed: '10', current: 0, fault: undefined },
  { typed: '10.5', current: 0, fault: '首次出价必须为底价' },
  { typed: '12', current: 12_000, fault: '出价必须高于当前价' },
  { typed: '12.2', current: 12_000, fault: '请按加价幅度出价，每次加价必须是0.5元的整数倍' },
  { typed: '12.5001', current: 12_000, fault: '请按加价幅度出价，每次加价必须是0.5元的整数倍' },
  { typed: '12.5', current: 12_000, fault: undefined },
  { typed: '13', current: 12_000, fault: undefined },
  { typed: '10000000000', current: 12_000, fault: '最高报价不能超过100亿' },
  { typed: '10000', current: 12_000, fault: undefined },
  { typed: '10000', current: 12_000, of: perPiece, fault: '最高报价不能超过100亿' },
])(
  'a bid of $typed, when the price is $current thousandths, has the error $fault',
  ({ typed, current, of = rules, fault }) => {
    expect(bidError(parsePrice(typed)!, current, of)).toBe(fault)
  },
)

test('the minus and plus buttons change the price by one step, and never to less than the starting price', () => {
  expect(lowerBid(10_000, 0, rules)).toBe(10_000)
  expect(raiseBid(17_300, 0, rules)).toBe(10_000)
  expect(lowerBid(12_500, 12_000, rules)).toBe(12_000)
  expect(lowerBid(12_000, 12_000, rules)).toBe(12_000)
  expect(raiseBid(undefined, 12_000, rules)).toBe(12_500)
  expect(raiseBid(64_100, 12_000, rules)).toBe(64_600)
  expect(nextPrice(0, rules)).toBe(10_000)
})
