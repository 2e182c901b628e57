import { onScopeDispose, provide, type Ref, watch } from 'vue'
import { useScreen } from './navigation'
import { isOnShownPageKey } from './screen_messages'

/**
 * For everything that opens over a screen: sheets, menus, pickers, panels, drawers. They join one order as they open, and
 * the system's back closes the last one, before the screen itself: `useCloseOnBack(show, false)`.
 */
export function useCloseOnBack<T>(shown: Ref<T>, closed: T): void {
  const screen = useScreen()
  let leave = () => {}
  const join = () => {
    leave = screen.on('back', () => {
      shown.value = closed
      return true
    })
  }
  // At once: two that open in the same moment lie on each other too.
  watch(
    () => shown.value !== closed,
    (open) => (open ? join() : leave()),
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(() => leave())
}

/** The same for a component that dims the page: as long as it is open, the screen's messages stand above it. */
export function usePopup<T>(shown: Ref<T>, closed: T): void {
  useCloseOnBack(shown, closed)
  provide(isOnShownPageKey, () => false)
  const { state } = useScreen()
  let open = false
  const count = (now: boolean) => {
    if (now !== open) state.popups += now ? 1 : -1
    open = now
  }
  watch(() => shown.value !== closed, count, { immediate: true })
  onScopeDispose(() => count(false))
}
