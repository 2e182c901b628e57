import { expect, test } from 'vitest'
import type { AnswerEvent } from './records'
import { getStreamDataApp, newRun } from './run'
import { takeDuePieces } from './text_pacing'

const answer: AnswerEvent[] = [
  { id: 'a', event_type: 'thinking_start' },
  { id: 'a', event_type: 'thinking_message_content', metadata: { reasoning_content: '先核对料号。'.repeat(20) } },
  { id: 'a', event_type: 'thinking_end', metadata: { think_cost: 3, think_end: true } },
  { id: 'b', event_type: 'text_message_content', content: '🔌电源'.repeat(300) },
  { id: 'b', event_type: 'text_message_content', tool_calls: [{ index: 0, id: 't', name: 'task', args: '{}' }] },
  {
    id: 'c',
    event_type: 'tool_call_result',
    content: '找到'.repeat(900),
    metadata: { tool_call_id: 't', status: 'success' },
  },
]

test('an answer that arrives all at once is shown evenly, and is complete in the end', () => {
  const [whole, grown] = [newRun(''), newRun('')]
  getStreamDataApp(whole, answer)

  const queue = [...answer]
  const steps: number[] = []
  while (queue.length) {
    const before = grown.content.length
    getStreamDataApp(grown, takeDuePieces(queue, 32))
    expect(grown.content).not.toMatch(/[\ud800-\udbff]$/)
    steps.push(grown.content.length - before)
  }
  expect(grown).toEqual(whole)
  expect(Math.max(...steps)).toBeLessThan(120)
  expect(steps.length * 32).toBeLessThan(4_000)
})

test('after the app was paused for a second, the whole waiting text is shown at once', () => {
  const queue = [...answer]
  takeDuePieces(queue, 1_000)
  expect(queue).toEqual([])
})
