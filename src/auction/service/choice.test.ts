/*
 * Checks when a service can be ordered, by the time left, the auction's outcome and an existing
 * order, and which of several orders counts as the current one.
 */
import { expect, test } from 'vitest'
import { checkServiceChoice, type ChoiceContext, currentOrder, min_to_day } from './choice'
import { ACCOMPANIED_VIEWING, PICK_UP, VIEWING } from './kinds'

const MINUTE = 60_000
const before: ChoiceContext = {
  time: { p2: 2_880, p3: 360 },
  starts: 5_000 * MINUTE,
  ends: 6_000 * MINUTE,
  is_get: false,
  ordered: false,
}
/**
 * `ends` is -1 because a pick-up is still refused at exactly 0.
 */
const after = { ...before, starts: -2, ends: -1, is_get: true }
const has = (id_serv: number, pay_flag: number) => ({ ordered: true, pay_data: { id_serv, pay_flag } })

// The limit itself is refused: with `p3` at 360 minutes, a start in 360 minutes fails and one in
// 361 passes. A limit of 0 leaves the duration out of the message. Pairs without an entry in
// `QUESTIONS`, such as a viewing after a paid pick-up, give `undefined`.
test.each([
  [VIEWING, { ...before, starts: 360 * MINUTE }, '商品竞买前6小时不能购买该服务'],
  [VIEWING, { ...before, starts: 361 * MINUTE }, undefined],
  [VIEWING, { ...before, starts: undefined }, '商品竞买前6小时不能购买该服务'],
  [ACCOMPANIED_VIEWING, { ...before, starts: 2_880 * MINUTE }, '商品竞买前2天不能购买该服务'],
  [ACCOMPANIED_VIEWING, { ...before, time: { p2: 0, p3: 0 }, starts: -1 }, '商品竞买前不能购买该服务'],
  [ACCOMPANIED_VIEWING, { ...before, ...has(VIEWING, 1) }, '您已经购买代看货，是否修改为陪看货？ →'],
  [VIEWING, { ...before, ...has(ACCOMPANIED_VIEWING, 2) }, '您已经购买并支付陪看货服务，是否转为代看货？ →'],
  [VIEWING, { ...before, ...has(VIEWING, 0) }, '您已经购买代看货服务，是否前往支付？'],
  [VIEWING, { ...before, ordered: true }, undefined],
  [VIEWING, { ...before, ...has(PICK_UP, 2) }, undefined],
  [PICK_UP, before, '必须在商品竞买结束后才能购买该服务'],
  [PICK_UP, { ...after, is_get: false }, '您未竞买成功，不能购买服务'],
  [PICK_UP, { ...after, ...has(PICK_UP, 1) }, '您已经购买陪提货服务，是否前往支付？'],
  [PICK_UP, { ...after, ...has(VIEWING, 2) }, undefined],
])(
  'whether service kind %i can be ordered depends on the auction and on an existing order (case %#)',
  (kind, situation, says) => {
    // The arrow marks answers with `change`, so the table also tests whether agreeing would change
    // the existing order.
    const choice = checkServiceChoice(kind, situation)
    expect(choice && ('no' in choice ? choice.no : choice.ask + (choice.change ? ' →' : ''))).toBe(says)
  },
)

test.each([
  [1_530, '1天1小时30分钟'],
  [0, ''],
])('%i minutes are "%s"', (minutes, text) => expect(min_to_day(minutes)).toBe(text))

test('the current order is the first that is neither changed to another kind nor refunded', () => {
  // The third order is void (-1) and still expected, because `isCurrent` rules out only changed
  // and refunded orders.
  const [refunded, changed, open] = [
    { id_serv_order: 1, id_serv: VIEWING, pay_flag: 3, state_order: 1 },
    { id_serv_order: 2, id_serv: ACCOMPANIED_VIEWING, pay_flag: 2, state_order: 4 },
    { id_serv_order: 3, id_serv: ACCOMPANIED_VIEWING, pay_flag: 1, state_order: -1 },
  ]
  expect([currentOrder([refunded!, changed!, open!]), currentOrder([changed!])]).toEqual([open, undefined])
})
