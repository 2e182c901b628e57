import { expect, test } from 'vitest'
import { type NextStepContext, reminderFor, stepFor } from './next_step'

const buyer: NextStepContext = { phase: 2, user_type: 1, deposit: true, won: false, state_goods: 6 }
const unsure = { user_type: undefined, deposit: undefined }

test.each<[who: string, when: Partial<NextStepContext>, step: string | undefined, enabled: boolean]>([
  ['a signed-out user before the start', { phase: 0, user_type: 0, deposit: false }, '缴纳保证金', true],
  ['a signed-out user whose deposit is unknown', { phase: 0, user_type: 0, deposit: undefined }, '缴纳保证金', true],
  ['a buyer without a deposit before the start', { phase: 0, deposit: false }, '缴纳保证金', true],
  ['a buyer with a deposit before the start', { phase: 0 }, '已缴保证金', false],
  ['a buyer without a deposit when deposits have closed', { phase: 1, deposit: false }, '缴纳保证金', false],
  ['a user who is still being loaded', { phase: 0, ...unsure }, undefined, false],
  ['a buyer with an unknown deposit during the bidding', { deposit: undefined }, '点击报价', true],
  ['a buyer without a deposit during the bidding', { deposit: false }, '点击报价', false],
  ['a signed-out user during the bidding', { user_type: 0, deposit: false }, '点击报价', true],
  ['the seller during the bidding', { user_type: 2 }, '点击报价', false],
  ['the winner after the end', { phase: 3, won: true }, '查看订单', true],
  ['another buyer after the end', { phase: 3 }, '期待下次参与', false],
  ['the seller after a sale', { phase: 3, user_type: 2, state_goods: 8 }, '查看订单', true],
  ['the seller of an unsold lot', { phase: 3, user_type: 2, state_goods: 10 }, '查看订单', false],
])('%s sees the right button', (_, when, text, enabled) => {
  const step = stepFor({ ...buyer, ...when })
  expect([step?.text, !!step?.to]).toEqual([text, enabled])
})

test('the reminder never says that the user may not bid while that is unknown', () => {
  expect(reminderFor({ ...buyer, ...unsure })).toBeUndefined()
  expect(reminderFor({ ...buyer, phase: 0, deposit: undefined })).toBeUndefined()
  expect(reminderFor({ ...buyer, phase: 1, deposit: undefined })).toBeUndefined()
  expect(reminderFor({ ...buyer, deposit: false })?.text).toBe('竞买已开始，您不具备竞买资格，期待您下次参与')
  expect(reminderFor({ ...buyer, phase: 0, user_type: 0 })).toEqual({
    text: '先缴纳保证金再出价。如果您已经缴纳保证金',
    link: true,
  })
})
