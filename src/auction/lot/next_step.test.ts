import { expect, test } from 'vitest'
import { type NextStepContext, reminderFor, stepFor } from './next_step'

const buyer: NextStepContext = { phase: 2, user_type: 1, deposit: true, won: false, state_goods: 6 }
const unsure = { user_type: undefined, deposit: undefined }

test.each<[who: string, when: Partial<NextStepContext>, step: string | undefined, leads: boolean]>([
  ['a stranger before the start', { phase: 0, user_type: 0, deposit: false }, '缴纳保证金', true],
  ['a stranger who is told nothing of deposits', { phase: 0, user_type: 0, deposit: undefined }, '缴纳保证金', true],
  ['a buyer before the start', { phase: 0, deposit: false }, '缴纳保证金', true],
  ['a buyer who has paid', { phase: 0 }, '已缴保证金', false],
  ['a buyer when deposits have closed', { phase: 1, deposit: false }, '缴纳保证金', false],
  ['somebody not known yet', { phase: 0, ...unsure }, undefined, false],
  ['a buyer of whom nobody knows whether he has paid', { deposit: undefined }, '点击报价', true],
  ['a buyer without a deposit', { deposit: false }, '点击报价', false],
  ['a stranger while others bid', { user_type: 0, deposit: false }, '点击报价', true],
  ['the seller while others bid', { user_type: 2 }, '点击报价', false],
  ['the winner', { phase: 3, won: true }, '查看订单', true],
  ['another buyer after the end', { phase: 3 }, '期待下次参与', false],
  ['the seller after a sale', { phase: 3, user_type: 2, state_goods: 8 }, '查看订单', true],
  ['the seller when nobody has bought', { phase: 3, user_type: 2, state_goods: 10 }, '查看订单', false],
])('%s finds the right button', (_, when, text, leads) => {
  const step = stepFor({ ...buyer, ...when })
  expect([step?.text, !!step?.to]).toEqual([text, leads])
})

test('nobody is told that he may not bid before that is known', () => {
  expect(reminderFor({ ...buyer, ...unsure })).toBeUndefined()
  expect(reminderFor({ ...buyer, phase: 0, deposit: undefined })).toBeUndefined()
  expect(reminderFor({ ...buyer, phase: 1, deposit: undefined })).toBeUndefined()
  expect(reminderFor({ ...buyer, deposit: false })?.text).toBe('竞买已开始，您不具备竞买资格，期待您下次参与')
  expect(reminderFor({ ...buyer, phase: 0, user_type: 0 })).toEqual({
    text: '先缴纳保证金再出价。如果您已经缴纳保证金',
    link: true,
  })
})
