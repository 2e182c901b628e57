import { shallowReactive } from 'vue'
import type { Run } from './records'

/** The run whose references, products or feedback form lies over the tab. `popups.vue` draws it. */
export const opened = shallowReactive({
  references: undefined as Run | undefined,
  products: undefined as Run | undefined,
  feedback: undefined as Run | undefined,
})
