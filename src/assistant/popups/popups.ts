import { shallowReactive } from 'vue'
import { chat } from '../chat/chat'
import type { Run, Suggestion } from '../chat/records'

/** The sheet that an answer has opened. `run` stays set after closing, so that the closing sheet keeps its content. */
export const openedPopup = shallowReactive({
  popup: '' as '' | 'references' | 'products' | 'feedback' | 'suppliers',
  run: undefined as Run | undefined,
  /** The conversation of `run`. When the user sends a dislike, another conversation may already be on screen. */
  session_id: '',
  /** Counts the openings. Used as a `key`, so that the product sheet starts with the first product each time. */
  turn: 0,
  /** The part numbers of the last answer, with their suppliers. */
  modelList: [] as Suggestion[],
})

export function openPopup(popup: 'references' | 'products' | 'feedback', run: Run): void {
  Object.assign(openedPopup, { popup, run, session_id: chat.currentChatId, turn: openedPopup.turn + 1 })
}
