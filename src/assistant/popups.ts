import { shallowReactive } from 'vue'
import type { Run } from './records'

/** What an answer has opened over the tab. The run stays while its popup slides away. */
export const opened = shallowReactive({
  popup: '' as '' | 'references' | 'products' | 'feedback',
  run: undefined as Run | undefined,
})

export function look(popup: 'references' | 'products' | 'feedback', run: Run): void {
  Object.assign(opened, { popup, run })
}
