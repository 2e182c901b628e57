import { onScopeDispose } from 'vue'

/**
 * Stops a submit while the form has changes that the user can't have seen. When a field loses the focus, the app may adjust
 * other values. If the same tap also hits the submit button, it must only show the new values and send nothing.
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
      timer = setTimeout(clear, 1_000) // keyboards and screen readers press buttons without a `pointerdown`
    },
    exist: () => unseen,
  }
}
