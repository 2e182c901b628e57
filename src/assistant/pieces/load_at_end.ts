import { onMounted, type ShallowRef, watch } from 'vue'

const NEAR = 100

/**
 * Returns a handler for the `scroll` event of a list, which calls `more` when the end of the list is near. The check
 * also runs whenever `rows` changes: on a tall screen the first rows may not fill the list, and then nothing scrolls.
 */
export function useLoadAtEnd(list: Readonly<ShallowRef<HTMLElement | null>>, rows: () => unknown, more: () => unknown) {
  function check(): void {
    const { scrollTop = 0, clientHeight = 0, scrollHeight = 0 } = list.value ?? {}
    if (clientHeight && scrollTop + clientHeight > scrollHeight - NEAR) void more()
  }
  onMounted(check)
  watch(rows, check, { flush: 'post' })
  return check
}
