import { expect, test, vi } from 'vitest'
import { http } from '../../platform/http'
import { askQuestion } from './ask'
import { chat } from './chat'

test('a question waits until the list of agents is loaded, and is not sent if there are no agents', async () => {
  vi.useFakeTimers()
  const send = vi.spyOn(http, 'send').mockResolvedValue(undefined)
  void askQuestion('LM358')
  await vi.advanceTimersByTimeAsync(2_000)
  expect([chat.isAsking, send.mock.calls.length]).toEqual([true, 0])
  chat.apiData = { id: 'a' }
  await vi.advanceTimersByTimeAsync(2_000)
  expect(send).toHaveBeenCalled()

  await vi.advanceTimersByTimeAsync(10_000)
  Object.assign(chat, { apiData: {}, noAgents: true })
  await askQuestion('LM358')
  expect(chat.isAsking).toBe(false)
  vi.useRealTimers()
})
