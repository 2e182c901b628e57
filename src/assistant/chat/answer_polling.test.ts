import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { http } from '../../platform/http'
import { aiStream2 } from './answer_polling'
import { chat } from './chat'
import type { Conversation } from './records'
import { newRun } from './run'

/** The requests so far, each as its time in seconds and its path, such as "2 app/a". */
let requests: string[]
/** The responses to the next requests; undefined for a lost response. */
let responses: (object | undefined)[]
const piece = (content: string) =>
  JSON.stringify({ id: 'm', run_id: 'r1', event_type: 'text_message_content', content })

beforeEach(() => {
  vi.useFakeTimers({ now: 0 })
  requests = []
  http.send = async ({ url }) => {
    requests.push(`${Math.round(Date.now() / 100) / 10} ${new URL(url).pathname.replace('/api/agent/', '')}`)
    const response = responses.shift()
    return response && { status: 200, text: JSON.stringify(response) }
  }
  chat.historyDialogueData = [conversation('a'), conversation('b')]
})
afterEach(() => vi.useRealTimers())

const conversation = (id: string): Conversation => ({
  id,
  title: '提问',
  status: 'success',
  is_share: false,
  list: [newRun('提问')],
})

function follow(id = 'a') {
  const conversation = chat.historyDialogueData.find((one) => one.id === id)!
  const run = conversation.list[0]!
  void aiStream2(conversation, run)
  return { conversation, run }
}

test('an answer is polled until its end, and then its final record is loaded', async () => {
  const final = {
    run_id: 'r1',
    status: 'success',
    title: 'LM358 报价',
    events: [{ id: 'e', event_type: 'run_completed' }],
  }
  responses = [
    { res: 's', msg: 'WAIT' },
    { res: 's', msg: 'SUCCESS', data: [piece('这是'), '心跳', '{坏了', ` ${piece('运放')}`] },
    { res: 's', msg: 'SUCCESS', data: [] },
    { res: 's', msg: 'FINISH' },
    { res: 's', data: { code: 200, data: final } },
  ]
  const { conversation, run } = follow()
  expect([run.loading, conversation.status]).toEqual([true, 'stream'])
  await vi.advanceTimersByTimeAsync(2_500)
  expect(run).toMatchObject({ loading: false, content: '这是运放', run_id: 'r1' })
  await vi.advanceTimersByTimeAsync(1_000)
  expect(requests).toEqual(['0 app/a', '2 app/a', '2 app/a', '2 app/a', expect.stringMatching(/^3.\d chat\/detail$/)])
  expect(conversation).toMatchObject({ status: 'success', title: 'LM358 报价' })
})

test.each([
  ['a lost response', undefined],
  ['a response without a running answer', { res: 's', msg: 'NODATA' }],
  ['a refusal', { res: 'f' }],
])('%s ends the polling, and the conversation can be reconnected', async (_, response) => {
  responses = [response]
  const { conversation, run } = follow()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(requests).toHaveLength(1)
  expect([run.loading, conversation.status]).toEqual([true, 'running'])
})

test('if the final record is lost, the conversation can be loaded again', async () => {
  responses = [{ res: 's', msg: 'SUCCESS', data: [piece('这是')] }, { res: 's', msg: 'FINISH' }, undefined]
  const { conversation, run } = follow()
  await vi.advanceTimersByTimeAsync(5_000)
  expect(requests).toHaveLength(3)
  expect([run.loading, conversation.status]).toEqual([false, 'running'])
})

test('polling stops when its conversation leaves the list, or when a second loop replaces it', async () => {
  responses = Array.from({ length: 20 }, () => ({ res: 's', msg: 'WAIT' }))
  follow()
  follow('b')
  await vi.advanceTimersByTimeAsync(1_000)
  follow('b')
  await vi.advanceTimersByTimeAsync(2_500)
  expect(requests).toEqual(['0 app/a', '0 app/b', '1 app/b', '2 app/a', '3 app/b'])

  // Reloading the history list replaces its objects. This ends the polling for the old object of conversation "a".
  chat.historyDialogueData = [conversation('a')]
  await vi.advanceTimersByTimeAsync(10_000)
  expect(requests).toHaveLength(5)
  expect(chat.historyDialogueData[0]!.status).toBe('success')
})
