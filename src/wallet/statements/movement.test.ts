import { expect, test } from 'vitest'
import { DEPOSIT, type Movement, PAID, RECEIVED, showMovement, TOP_UP, WITHDRAWAL } from './movement'

const movement = { id: 7, txSN: 'CZ7', createTime: 0, amount: 12_345, splitAmount: 12_000, status: '30', remark: 'r' }

test.each<[number, Partial<Movement>, string, string | number, string, string]>([
  [PAID, { type: 1 }, '123.45', 7, 'r', '支付成功'],
  [RECEIVED, { type: 1, status: 40 }, '120.00', 7, 'r', '支付失败'],
  [RECEIVED, { type: 4, status: '21' }, '123.45', 7, 'r', '21'],
  [TOP_UP, { type: '0' as never }, '123.45', 'CZ7', '余额充值', '充值成功'],
  [TOP_UP, { type: 3 }, '123.45', 'CZ7', '余额充值', '充值成功'],
  [TOP_UP, { type: 1, status: '40' }, '123.45', 'CZ7', '保证金充值', '充值失败'],
  [WITHDRAWAL, {}, '123.45', 7, 'r', '提现成功'],
  [WITHDRAWAL, { status: '40' }, '123.45', 7, 'r', '提现失败'],
  [DEPOSIT, { type: 4, status: '70' }, '123.45', 7, 'r', '已退款'],
])(
  'an entry of statement %i with %o shows the right amount, number, remark and status',
  (log_index, given, money, id_log, remark, typeNew) =>
    expect(showMovement({ ...movement, ...given }, log_index)).toMatchObject({ money, id_log, remark, typeNew }),
)
