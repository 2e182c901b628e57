import { onScopeDispose, provide, type Ref, watch } from 'vue'
import { useScreen } from './navigation'
import { isOnShownPageKey } from './screen_messages'

/**
 * Closes a sheet, menu or other popup when the user goes back; the screen itself stays open. If several popups are
 * open, the one opened last closes first. Example: `useCloseOnBack(show, false)`.
 */
export function useCloseOnBack<T>(shown: Ref<T>, closed: T): void {
  const screen = useScreen()
  let unregister = () => {}
  const register = () => {
    unregister = screen.on('back', () => {
      shown.value = closed
      return true
    })
  }
  // `sync`, so that popups are registered in the order in which they open, even if two open at the same moment.
  watch(
    () => shown.value !== closed,
    (open) => (open ? register() : unregister()),
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(() => unregister())
}

/** Like `useCloseOnBack`, for a popup that dims the page. The screen's message banner then appears above the popup. */
export function useDimmingPopup<T>(shown: Ref<T>, closed: T): void {
  useCloseOnBack(shown, closed)
  provide(isOnShownPageKey, () => false)
  const { state } = useScreen()
  let open = false
  const setOpen = (now: boolean) => {
    if (now !== open) state.popups += now ? 1 : -1
    open = now
  }
  watch(() => shown.value !== closed, setOpen, { immediate: true })
  onScopeDispose(() => setOpen(false))
}
