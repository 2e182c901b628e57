import { expect, test, vi } from 'vitest'
import { http } from '../../platform/http'
import { chat } from '../chat/chat'
import { delHistoryDialogue, getHistoryDialogueList, scrolltolower } from './history'

vi.mock('../chat/ai_user', () => ({ checkSuccess: () => true }))

test('after several deletions, the rest of a long list can still be loaded', async () => {
  const records = Array.from({ length: 20 }, (_, n) => ({ id: `c${n}`, title: 'LM358', status: 'success' }))
  const text = JSON.stringify({ res: 's', data: { code: 200, data: { records, total: 45 } } })
  const send = vi.spyOn(http, 'send').mockResolvedValue({ status: 200, text })
  await getHistoryDialogueList(true)
  for (const conversation of chat.historyDialogueData.slice(0, 3)) await delHistoryDialogue(conversation)
  send.mockClear()
  scrolltolower()
  await vi.waitFor(() => expect(send).toHaveBeenCalled())
  expect(JSON.parse(String(send.mock.lastCall![0].body))).toMatchObject({ current_page: 1 })
})
