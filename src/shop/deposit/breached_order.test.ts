import { expect, test } from 'vitest'
import { sellerScreenOf } from './breached_order'

test.each([
  [[2, -1, 8, -3, 11, 31, 44, 46], { type_pay: 1 }, undefined],
  [[3, -2, -11], { state_saller: 0 }, undefined],
  [[3, -2, -11], { state_saller: 1 }, 'ship_seller'],
  [[9, -19], {}, 'ship_seller'],
  [[4, 12, 13, -4, 41], {}, 'wait_receipt_seller'],
  [[5, 6], { type_pay: 1 }, 'receive_payment_seller'],
  [[5, 6], { type_pay: 2 }, 'end_order_seller'],
  [[7, -5, -51], {}, 'end_order_seller'],
  [[42], {}, 'wait_agree_seller'],
  [[43], {}, 'wait_goods_seller'],
  [[44], { type_pay: 2 }, 'wait_return_receipt_seller'],
  [[45], {}, 'return_end_seller'],
])('an order in state %j with %j opens %s', (states, more, screen) => {
  for (const state_order of states) {
    const path = sellerScreenOf({ id_order: '1', state_order, type_pay: 0, ...more })
    expect(path).toBe(screen && `/moduleIC/pages/goods/${screen}`)
  }
})
