/*
 * Copies text through the Capacitor plugin in the native app, otherwise through the browser's
 * clipboard API.
 */
import { device } from './device'

export const clipboard = {
  /** Copies a text. Returns whether it worked. */
  async write(text: string): Promise<boolean> {
    try {
      if (device.native) {
        const { Clipboard } = await import('@capacitor/clipboard')
        await Clipboard.write({ string: text })
      } else await navigator.clipboard.writeText(text)
      return true
    } catch {
      // A failed plugin import also ends here.
      return false
    }
  },
}
