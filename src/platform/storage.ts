import { device } from './device'

// A window opened as somebody (`?as=buyer`) keeps a storage of its own, so that two people fit into one browser.
const as = new URLSearchParams(location.search).get('as')
const room = as === null ? '' : `${as}/`

// The phone may clear a web view's storage when space runs short; there the values live in the system's preferences.
const kept = new Map<string, string>()

/** Texts that outlive the app's process. A missing key is the empty text; a full or forbidden storage is no error. */
export const storage = {
  /** Must have finished before anything is read. */
  async open(): Promise<void> {
    if (!device.native) return
    const { Preferences } = await import('@capacitor/preferences')
    const { keys } = await Preferences.keys()
    await Promise.all(keys.map(async (key) => kept.set(key, (await Preferences.get({ key })).value ?? '')))
  },

  get(key: string): string {
    if (device.native) return kept.get(key) ?? ''
    try {
      return localStorage.getItem(room + key) ?? ''
    } catch {
      return ''
    }
  },

  set(key: string, value: string): void {
    if (device.native) {
      kept.set(key, value)
      void import('@capacitor/preferences').then(({ Preferences }) => Preferences.set({ key, value }))
      return
    }
    try {
      localStorage.setItem(room + key, value)
    } catch {
      // Full or switched off: the value lives as long as the screen that wrote it.
    }
  },

  remove(key: string): void {
    if (device.native) {
      kept.delete(key)
      void import('@capacitor/preferences').then(({ Preferences }) => Preferences.remove({ key }))
      return
    }
    try {
      localStorage.removeItem(room + key)
    } catch {
      // As above.
    }
  },

  /**
   * Tells when another window of this browser has changed a text, and what it is by now: a window that has slept hears of
   * it late.
   */
  watch(key: string, run: (value: string) => void): void {
    addEventListener('storage', (event) => event.key === room + key && run(storage.get(key)))
  },
}
