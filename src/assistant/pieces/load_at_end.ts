import { onMounted, type ShallowRef, watch } from 'vue'

const NEAR = 100

/**
 * For a list that scrolls by itself: asks for more when its end is near. The list calls what this gives on `@scroll`;
 * `rows` tells when others have come, for they may not fill a high window.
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
