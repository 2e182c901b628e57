import { expect, test } from 'vitest'
import { checkState, defaultReminder, mayDelete, mustAct, orderScreen, orderState } from './state'

const last = (path?: string) => path?.replace('/moduleIC/pages/goods/', '')

test.each([
  // number, name and screen for the buyer, name and screen for the seller, live trade?, closing reason, who may delete it
  [1, '待付款', 'confirm_order_buyer', '', undefined, true, '', 'buyer'],
  [22, '待付款', 'confirm_order_buyer', '卖家已确认议价单', 'seller_bargaining', true, '', ''],
  [21, '等待卖家确认议价单', 'bargainingPage', '等待卖家确认议价单', 'seller_bargaining', true, '', ''],
  [2, '待发货', 'wait_ship_buyer', '货款匹配中', 'ship_seller', true, '', ''],
  [3, '待发货', 'wait_ship_buyer', '待发货', 'ship_seller', true, '', ''],
  [5, '交易结束', 'end_order_buyer', '银行正在处理货款', 'end_order_seller', true, '', ''],
  [7, '', undefined, '', undefined, true, '', 'buyer seller'],
  [8, '订单过期', 'end_order_buyer', '订单过期', 'end_order_seller', false, '逾期未支付，订单自动取消', ''],
  [-8, '订单过期', 'end_order_buyer', '订单过期', 'end_order_seller', false, '逾期未支付，订单自动取消', 'buyer'],
  [-6, '', 'end_order_buyer', '', 'end_order_seller', false, '支付失败', ''],
  [36, '卖家有争议', 'dispute_result_buyer', '有争议', 'dispute_result_seller', true, '', ''],
  [-51, '仲裁结束', 'arbitrate_result_buyer', '仲裁结束', 'arbitrate_result_seller', false, '', ''],
  [41, '', undefined, '', undefined, true, '', ''], // one of the older numbers, which only `legacyState` knows
])(
  'state %i has the right names, screens, closing reason and sides that may delete the order',
  (code, buyer, buyerScreen, seller, sellerScreen, live, reason, deletable) => {
    expect([orderState('buyer', code), last(orderScreen('buyer', code))]).toEqual([buyer, buyerScreen])
    expect([orderState('seller', code), last(orderScreen('seller', code))]).toEqual([seller, sellerScreen])
    expect([checkState(code), defaultReminder(code)]).toEqual([live, reason])
    expect((['buyer', 'seller'] as const).filter((side) => mayDelete(side, code)).join(' ')).toBe(deletable)
  },
)

test('each side must act only on orders that wait for it', () => {
  const codes = [1, 21, 22, 2, 3, 11, 4, 5, 6, 7, 8, -1, 31, 32, 33, 34, 35, 36, -5]
  expect(codes.filter((code) => mustAct('buyer', code))).toEqual([1, 22, 4])
  expect(codes.filter((code) => mustAct('seller', code))).toEqual([3])
})
