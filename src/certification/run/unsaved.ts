import { useScreen } from '../../shell/navigation'
import { store } from '../../shell/store'

/** What was typed and not sent, by its form, with the session that it belongs to. */
const left = new Map<string, { session: string; text: string }>()

/**
 * Who leaves a form finds it again as it was, as long as the app runs. It stays in memory alone: papers of this kind have
 * no place on the device.
 */
export function useUnsaved(name: string, value: object) {
  let known = JSON.stringify(value)
  useScreen().on('close', () => {
    const text = JSON.stringify(value)
    if (text !== known) left.set(name, { session: store.head.Cookie, text })
  })
  return {
    /** The server has what stands there now. */
    settle(): void {
      known = JSON.stringify(value)
    },
    /** Puts back what was typed on top of what the server has. */
    resume(): void {
      known = JSON.stringify(value)
      const unsaved = left.get(name)
      if (unsaved?.session === store.head.Cookie) Object.assign(value, JSON.parse(unsaved.text))
      left.delete(name)
    },
  }
}
