import { shallowReactive } from 'vue'
import { chat } from '../chat/chat'
import type { Run, Suggestion } from '../chat/records'

/** The sheet that the user has opened, and its answer (`run`). The answer is kept for the closing animation. */
export const openedPopup = shallowReactive({
  popup: '' as '' | 'references' | 'products' | 'feedback' | 'suppliers',
  run: undefined as Run | undefined,
  /** Id of the conversation with this answer. When the user sends feedback, another conversation may be on screen. */
  session_id: '',
  /** Counts how often a sheet was opened. Used as `key`, so that the product sheet starts with the first product. */
  turn: 0,
  /** The part numbers of the last answer, with their suppliers. */
  modelList: [] as Suggestion[],
})

export function openPopup(popup: 'references' | 'products' | 'feedback', run: Run): void {
  Object.assign(openedPopup, { popup, run, session_id: chat.currentChatId, turn: openedPopup.turn + 1 })
}
