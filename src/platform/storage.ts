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
        refused.set(key, value) // the former text stays where it is: other windows would take its end for a sign-out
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
const phone: ReturnType<typeof browser> = {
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

const own = browser('sessionStorage')
/** Names all that any window has ever left. */
const LEFT = 'left'
const left = (): string[] => storage.get(LEFT).split(' ').filter(Boolean)

/**
 * Texts of this window, which are there when its page is loaded anew, whatever other windows write meanwhile. They lie among
 * the shared ones too, for a window that has none of its own.
 */
export const windowStorage = {
  get: (key: string): string => own.get(key) || storage.get(key),

  set(key: string, value: string): void {
    for (const texts of [own, storage]) {
      texts.remove(key) // where this one is refused, the former must not come back
      texts.set(key, value)
    }
    if (!left().includes(key)) storage.set(LEFT, [...left(), key].join(' '))
  },

  /** What another window has left under the same key stays. */
  remove(key: string): void {
    if (storage.get(key) === windowStorage.get(key)) storage.remove(key)
    own.remove(key)
  },

  /** Whoever uses this browser next finds nothing of it. */
  clear(): void {
    for (const key of left()) for (const texts of [own, storage]) texts.remove(key)
  },
}
