import { shallowReactive } from 'vue'
import { chat } from '../chat/chat'
import type { Run, Suggestion } from '../chat/records'

/** What an answer has opened over the tab. The run stays while its popup slides away. */
export const openedPopup = shallowReactive({
  popup: '' as '' | 'references' | 'products' | 'feedback' | 'suppliers',
  run: undefined as Run | undefined,
  /** The conversation of that run: a dislike names it, also when the user has moved on. */
  session_id: '',
  /** Counts what has been opened: products begin with the first one each time. */
  turn: 0,
  /** Suppliers for the part numbers of the last answer. */
  modelList: [] as Suggestion[],
})

export function openPopup(popup: 'references' | 'products' | 'feedback', run: Run): void {
  Object.assign(openedPopup, { popup, run, session_id: chat.currentChatId, turn: openedPopup.turn + 1 })
}
