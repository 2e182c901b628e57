import { device } from './device'

// A window opened as somebody (`?as=buyer`) keeps a storage of its own, so that two people fit into one browser.
const as = new URLSearchParams(location.search).get('as')
const room = as === null ? '' : `${as}/`

/** A browser's storage. What that refuses, because it is full or switched off, lives as long as the page. */
function browser(name: 'localStorage' | 'sessionStorage') {
  const refused = new Map<string, string>()
  const texts = {
    async open(): Promise<void> {},

    get(key: string): string {
      try {
        return refused.get(key) ?? globalThis[name].getItem(room + key) ?? ''
      } catch {
        return ''
      }
    },

    set(key: string, value: string): void {
      refused.delete(key)
      try {
        globalThis[name].setItem(room + key, value)
      } catch {
        texts.remove(key) // the former text must not come back
        refused.set(key, value)
      }
    },

    remove(key: string): void {
      refused.delete(key)
      try {
        globalThis[name].removeItem(room + key)
      } catch {
        // Nothing lies there.
      }
    },

    clear(): void {
      refused.clear()
      try {
        globalThis[name].clear()
      } catch {
        // As above.
      }
    },

    watch(key: string, run: (value: string) => void): void {
      addEventListener('storage', (event) => {
        if (event.key !== room + key) return
        refused.delete(key)
        run(texts.get(key))
      })
    },
  }
  return texts
}

// The phone may clear a web view's storage when space runs short; there the values live in the system's preferences.
const kept = new Map<string, string>()
const phone: Omit<ReturnType<typeof browser>, 'clear'> = {
  async open() {
    const { Preferences } = await import('@capacitor/preferences')
    const { keys } = await Preferences.keys()
    await Promise.all(keys.map(async (key) => kept.set(key, (await Preferences.get({ key })).value ?? '')))
  },
  get: (key) => kept.get(key) ?? '',
  set(key, value) {
    kept.set(key, value)
    void import('@capacitor/preferences').then(({ Preferences }) => Preferences.set({ key, value }))
  },
  remove(key) {
    kept.delete(key)
    void import('@capacitor/preferences').then(({ Preferences }) => Preferences.remove({ key }))
  },
  watch() {},
}

/**
 * Texts that outlive the app's process. `open` must have finished before anything is read. A missing key is the empty text.
 * All windows of a browser share them: `watch` tells when another one has changed a text, and what it is by now, for a
 * window that has slept hears of it late.
 */
export const storage = device.native ? phone : browser('localStorage')

/** The texts of this window alone, for as long as it is open: they are there when its page is loaded anew. */
export const ofWindow = browser('sessionStorage')
