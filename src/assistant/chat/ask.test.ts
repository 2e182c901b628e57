import { expect, test, vi } from 'vitest'
import { http } from '../../platform/http'
import { askQuestion } from './ask'
import { chat, currentConversation } from './chat'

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

test('a question opens a new conversation if the one that was on screen no longer exists', async () => {
  const responses = {
    '/get/user': { user: { uname: '王工' } },
    '/balance/get': { freeTimes: 1 },
    '/agent/new/session': { res: 's', data: 'f'.repeat(32) },
  }
  vi.spyOn(http, 'send').mockImplementation(async ({ url }) => {
    const body = Object.entries(responses).find(([path]) => url.endsWith(path))?.[1]
    return body ? { status: 200, text: JSON.stringify(body) } : new Promise(() => {})
  })
  Object.assign(chat, { apiData: { id: 'a' }, currentChatId: 'removed' })
  void askQuestion('LM358')
  await vi.waitFor(() => expect(currentConversation.value?.title).toBe('LM358'))
})
