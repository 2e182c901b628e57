import { shallowReactive } from 'vue'
import type { Run, Suggestion } from '../chat/records'

/** What an answer has opened over the tab. The run stays while its popup slides away. */
export const opened = shallowReactive({
  popup: '' as '' | 'references' | 'products' | 'feedback' | 'suppliers',
  run: undefined as Run | undefined,
  /** Suppliers for the part numbers of the last answer. */
  modelList: [] as Suggestion[],
})

export function look(popup: 'references' | 'products' | 'feedback', run: Run): void {
  Object.assign(opened, { popup, run })
}
