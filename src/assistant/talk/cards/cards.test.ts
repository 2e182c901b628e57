import { expect, test } from 'vitest'
import type { ToolCall } from '../../chat/records'
import { answerList, toolCallCard } from './cards'

const call = (name: string, params: ToolCall['params']) => toolCallCard({ name, params } as ToolCall)

test('the title of a card comes from its tool, or from the description argument once it has arrived', () => {
  expect(call('search_price', { code: 'LM358DR' })).toMatchObject({ title: '查询价格', fields: ['LM358DR'] })
  expect(call('execute', '{"descr')).toMatchObject({ title: '工具调用中', fields: [] })
  expect(call('execute', { description: '计算分压', command: 'r2/r1' })).toMatchObject({ title: '计算分压' })
  expect(call('generate_chart', { type: 'line' })!.fields).toBeUndefined()
  expect(call('toString', {})).toBeUndefined()
})

const questions = [
  {
    question_id: 1,
    question: '封装',
    options: [
      { value: 'a', label: 'SOP' },
      { value: 'b', label: 'DIP' },
    ],
  },
  { question_id: 2, question: '用途', options: [{ value: '3', label: '工控' }] },
  { question_id: 'x', question: '预算' },
]
test.each([
  [undefined, []],
  ['{"1":', []],
  [
    'reject',
    [
      ['封装', '跳过'],
      ['用途', '跳过'],
      ['预算', '跳过'],
    ],
  ],
  [
    '{"x":{"other":"两元"},"2":"3","1":["a","b"],"9":"a"}',
    [
      ['封装', 'SOP', 'DIP'],
      ['用途', '工控'],
      ['预算', '两元'],
    ],
  ],
  ['{"1":"","2":"gone","x":{}}', [['封装'], ['用途', ''], ['预算']]],
  ['{"1":5}', [['封装']]],
])('clarifying questions are listed with their answers, without unreadable ones: %s', (answer, pairs) => {
  const list = answerList({ answer, questions } as ToolCall)
  expect(list.map(({ question, answers }) => [question, ...answers])).toEqual(pairs)
})
