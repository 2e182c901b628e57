import { expect, test } from 'vitest'
import type { AnswerEvent, ServerRun } from './records'
import { applyFinalRecord, getStreamDataApp, newRun, startNextAnswerPart, toRun } from './run'

const text = (id: string, content: string, more: Partial<AnswerEvent> = {}): AnswerEvent => ({
  id,
  event_type: 'text_message_content',
  content,
  ...more,
})
const call = (index: number, id: string, name: string, args: string) => ({ index, id, name, args })

test('pieces with the same id are merged into one message, and hidden events are left out', () => {
  const run = newRun('LM358 什么价？')
  getStreamDataApp(run, [
    text('a', '这是', { run_id: 'r1' }),
    text('t', 'LM358 报价', { category: 'title' }),
    text('a', ' TI 的'),
    { event_type: 'text_message_content', content: '没有名字' },
    { id: 'e', event_type: 'run_completed', content: '结束' },
    text('a', '运放'),
  ])
  expect(run).toMatchObject({ run_id: 'r1', content: '这是 TI 的运放' })
  expect(run.messageList).toMatchObject([{ id: 'a', content: '这是 TI 的运放', metadata: {}, tool_calls: [] }])
})

test('the reasoning box opens, grows, and closes when the reasoning ends', () => {
  const run = newRun('')
  getStreamDataApp(run, [
    { id: 'a', event_type: 'thinking_start' },
    { id: 'a', event_type: 'thinking_start', metadata: { reasoning_content: '先看' } },
    { id: 'a', event_type: 'thinking_message_content', metadata: { reasoning_content: '封装' } },
  ])
  expect(run.messageList[0]!.metadata).toEqual({ hide: false, reasoning_content: '先看封装' })
  getStreamDataApp(run, [{ id: 'a', metadata: { think_cost: 6.2, think_end: true } }])
  expect(run.messageList[0]!.metadata).toEqual({ hide: true, reasoning_content: '先看封装', think_cost: 6.2 })
})

test('a tool call gets its arguments, merged from pieces, and its last result', () => {
  const run = newRun('')
  getStreamDataApp(run, [
    text('a', '', { tool_calls: [call(0, 't0', 'search_price', '{"code":'), call(1, '', '', '')] }),
    text('a', '', { tool_calls: [{ index: 0, args: '"LM358DR"}' }] }),
    text('a', '', {
      tool_calls: [
        { index: 1, id: 't1', name: 'task' },
        { index: 2, name: 'read_file', args: '{"a' },
      ],
    }),
    { id: 'r', event_type: 'tool_call_result', metadata: { tool_call_id: 't0', status: 'error' } },
    { id: 's', event_type: 'tool_call_result', metadata: { tool_call_id: 't0', status: 'success' } },
  ])
  expect(run.messageList).toHaveLength(1)
  expect(run.messageList[0]!.tool_calls).toMatchObject([
    { name: 'search_price', params: { code: 'LM358DR' }, status: 'success', tool_call_result: { id: 's' } },
    { name: 'task', id: 't1', status: 'running', tool_call_result: {} },
    { name: 'read_file', id: '', params: '{"a', status: 'running' },
  ])
})

test('a field with a wrong type does not break the rest of the answer', () => {
  const malformed = [
    null,
    '心跳',
    { id: 'a', event_type: 'text_message_content', content: 4.35, metadata: null, tool_calls: { name: 'task' } },
    { id: 'a', event_type: 'text_message_content', content: ' 元', metadata: '', tool_calls: [null] },
    { id: 'b', event_type: 'text_message_content', tool_calls: [{ index: 0, name: 'task', args: 'null' }] },
  ] as unknown as AnswerEvent[]
  const run = toRun({
    run_id: 'r',
    status: 'success',
    events: malformed,
    codes: 'LM358',
    documents: [null],
  } as never)
  expect(run).toMatchObject({
    codeList: [],
    referenceList: [],
    messageList: [{ content: '4.35' }, { content: ' 元' }, { tool_calls: [{ params: {} }] }],
  })
})

const ended: ServerRun = {
  run_id: 'r1',
  status: 'success',
  first_human_message: '替代料？',
  last_ai_message: '有。',
  error: '超时',
  codes: ['GD32F103C8T6'],
  kwargs: { attachments: [{ id: 'f', url: 'x/a.jpg' }], thread_references: [{ thread_id: 'c2', title: 'BOM' }] },
  events: [
    text('a', '有。', { metadata: { reasoning_content: '想' } }),
    text('c', 'GD32', { category: 'code' }),
    { id: 'e', event_type: 'run_completed' },
  ],
}

test('a question loaded from the service has all its fields, and the working steps of its answer are folded', () => {
  expect(toRun(ended)).toMatchObject({
    problem_text: '替代料？',
    content: '有。',
    error_content: '超时',
    hide_data: true,
    isFold: true,
    loading: false,
    codeList: ['GD32F103C8T6'],
    productList: [],
    fileList: [{ id: 'f', path: 'http://localhost/api/aifile/file?fileUrl=x/a.jpg' }],
    quoteList: [{ id: 'c2', title: 'BOM' }],
    messageList: [{ id: 'a', metadata: { hide: true } }],
  })
  expect(toRun(ended, true).error_content).toBe('')
  expect(toRun({ run_id: 'r2', status: 'waiting_for_input' })).toMatchObject({ hide_data: false, messageList: [] })
})

test('an answer that continues keeps its earlier messages until a complete final record replaces them', () => {
  const run = toRun({ ...ended, status: 'running', last_ai_message: undefined, events: [text('a', '先确认。')] })
  startNextAnswerPart(run)
  getStreamDataApp(run, [text('b', '明白'), text('b', '了。')])
  expect(run.messageList.map(({ content }) => content)).toEqual(['先确认。', '明白了。'])
  expect(run.content).toBe('先确认。明白了。')

  expect(applyFinalRecord(run, { ...ended, events: [] })).toBe(false)
  expect(run.status).toBe('running')
  expect(applyFinalRecord(run, { ...ended, events: [text('x', '残')] })).toBe(true)
  expect(run).toMatchObject({ status: 'success', problem_text: '替代料？', hide_data: true })
  expect(run.messageList.map(({ content }) => content)).toEqual(['先确认。', '明白了。'])
  applyFinalRecord(run, ended)
  expect(run.messageList.map(({ content }) => content)).toEqual(['有。'])
})
