/*
 * Checks how existing service orders affect a user who wants a viewing: some block it, some lead
 * to a question and others don't matter.
 */
import { expect, test } from 'vitest'
import { viewingConflict } from './viewing'

const order = (id_serv: number, pay_flag: number, state_order = 1) => ({
  id_serv_order: 1,
  id_serv,
  pay_flag,
  state_order,
})
const TAKEN = '您已经购买代看货服务，不可再购买此服务！'

// The order of the list doesn't decide: a paid viewing in second place still blocks, and an unpaid
// viewing takes precedence over a paid accompanied one before it.
test.each([
  { when: 'no order', orders: [], says: undefined },
  { when: 'a refunded viewing', orders: [order(3, 3)], says: undefined },
  { when: 'an order that was changed to another kind', orders: [order(2, 2, 4)], says: undefined },
  { when: 'a paid viewing and an unpaid accompanied one', orders: [order(2, 1), order(3, 2)], says: TAKEN },
  { when: 'a pick-up', orders: [order(3, 1), order(4, 1)], says: '您已经购买陪提货服务，不可再购买此服务！' },
  {
    when: 'an unpaid viewing',
    orders: [order(2, 2), order(3, 0)],
    says: '您的代看货服务还未完成购买，是否前往查看详情？',
  },
  { when: 'an accompanied viewing', orders: [order(2, 1)], says: '您此前已选择陪看货服务，是否转为代看货服务？' },
])('message to a user who orders a viewing and has $when: $says', ({ orders, says }) => {
  const former = viewingConflict(orders)
  expect(former && ('no' in former ? former.no : former.ask)).toBe(says)
})
