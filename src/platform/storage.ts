import { device } from './device'

// A window opened with `?as=buyer` has storage keys of its own, so that one browser can have two users signed in.
const windowName = new URLSearchParams(location.search).get('as')
const prefix = windowName === null ? '' : `${windowName}/`

/** Wraps a browser's storage. While it is full or disabled, new values are kept in memory until the page reloads. */
function browserStorage(name: 'localStorage' | 'sessionStorage') {
  const unsaved = new Map<string, string>()
  const wrapped = {
    async open(): Promise<void> {},

    get(key: string): string {
      try {
        return unsaved.get(key) ?? globalThis[name].getItem(prefix + key) ?? ''
      } catch {
        return ''
      }
    },

    set(key: string, value: string): void {
      unsaved.delete(key)
      try {
        globalThis[name].setItem(prefix + key, value)
      } catch {
        // Doesn't delete the stored old value: if the user key vanished from the storage, other windows would sign out.
        unsaved.set(key, value)
      }
    },

    remove(key: string): void {
      unsaved.delete(key)
      try {
        globalThis[name].removeItem(prefix + key)
      } catch {
        // A disabled storage holds nothing to remove.
      }
    },

    watch(key: string, run: (value: string) => void): void {
      addEventListener('storage', (event) => {
        if (event.key !== prefix + key) return
        unsaved.delete(key)
        run(wrapped.get(key))
      })
    },
  }
  return wrapped
}

// The phone app stores values in the system's preferences, because phones may clear a web view's storage to free space.
const cache = new Map<string, string>()
const phoneStorage: ReturnType<typeof browserStorage> = {
  async open() {
    const { Preferences } = await import('@capacitor/preferences')
    const { keys } = await Preferences.keys()
    await Promise.all(keys.map(async (key) => cache.set(key, (await Preferences.get({ key })).value ?? '')))
  },
  get: (key) => cache.get(key) ?? '',
  set(key, value) {
    cache.set(key, value)
    void import('@capacitor/preferences').then(({ Preferences }) => Preferences.set({ key, value }))
  },
  remove(key) {
    cache.delete(key)
    void import('@capacitor/preferences').then(({ Preferences }) => Preferences.remove({ key }))
  },
  watch() {},
}

/**
 * Text values that survive an app restart. All windows of a browser share them. Wait for `open` before the first `get`.
 * `get` returns an empty text for a missing key. `watch` reports changes by other windows. It passes the current value,
 * because a window that was asleep gets reports of old changes late.
 */
export const storage = device.native ? phoneStorage : browserStorage('localStorage')

const sessionValues = browserStorage('sessionStorage')
/** The value under this key is a list of all keys that `windowStorage` has set, in any window. `clear` needs it. */
const KEY_LIST = 'left'
const listedKeys = (): string[] => storage.get(KEY_LIST).split(' ').filter(Boolean)

/**
 * Text values of this window, which survive a page reload. Each value is also written to `storage`, which all windows
 * share. So a window that hasn't set a key itself reads the value that another window has set last.
 */
export const windowStorage = {
  get: (key: string): string => sessionValues.get(key) || storage.get(key),

  set(key: string, value: string): void {
    for (const values of [sessionValues, storage]) {
      values.remove(key) // if storing the new value fails, a reload must not bring back the old one
      values.set(key, value)
    }
    if (!listedKeys().includes(key)) storage.set(KEY_LIST, [...listedKeys(), key].join(' '))
  },

  /** Removes this window's value. A different value that another window has set under the same key stays. */
  remove(key: string): void {
    if (storage.get(key) === windowStorage.get(key)) storage.remove(key)
    sessionValues.remove(key)
  },

  /** Removes all values, so that the next user of this browser can't see them. */
  clear(): void {
    for (const key of listedKeys()) for (const values of [sessionValues, storage]) values.remove(key)
  },
}
