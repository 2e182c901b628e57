import { onScopeDispose } from 'vue'

/**
 * Leaving a field can change other values. The tap that has left it has not seen that: it shows them, and sends nothing.
 *
 *     const unseen = useUnseenFormChanges()
 *     const left = () => unseen.mark() // when something else than the field's own value has changed
 *     if (unseen.exist()) return screen.showBanner('…')
 */
export function useUnseenFormChanges() {
  let unseen = false
  let soon: ReturnType<typeof setTimeout>
  const look = () => void (unseen = false)
  addEventListener('pointerdown', look, true)
  onScopeDispose(() => removeEventListener('pointerdown', look, true))
  return {
    mark(): void {
      unseen = true
      clearTimeout(soon)
      soon = setTimeout(look, 1_000) // keys and screen readers press buttons without a finger
    },
    exist: () => unseen,
  }
}
