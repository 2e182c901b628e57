import { onScopeDispose } from 'vue'

/**
 * Prevents a form from being submitted with values that the user hasn't seen. When a field loses the focus, the app may
 * adjust other values. If the tap that moved the focus was on the submit button, the form mustn't be sent yet.
 *
 *     const unseen = useUnseenFormChanges()
 *     unseen.mark() // when a field loses the focus and other values were adjusted
 *     if (unseen.exist()) return screen.showBanner('…') // first line of the submit handler
 */
export function useUnseenFormChanges() {
  let unseen = false
  let timer: ReturnType<typeof setTimeout>
  const clear = () => void (unseen = false)
  addEventListener('pointerdown', clear, true)
  onScopeDispose(() => removeEventListener('pointerdown', clear, true))
  return {
    mark(): void {
      unseen = true
      clearTimeout(timer)
      // The user's next tap (`pointerdown`) resets `unseen`. Keyboards and screen readers don't send this event, so a timer
      // resets it, too.
      timer = setTimeout(clear, 1_000)
    },
    exist: () => unseen,
  }
}
