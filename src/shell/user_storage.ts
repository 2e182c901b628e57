import { storage } from '../platform/storage'

const DAY = 86_400_000
const MAX_ENTRIES = 100

/**
 * Returns whether an entry is over a day old. Also true if its date is over a day in the future: then the phone's clock
 * has been set back, and the real age is unknown.
 */
export const isOverDayOld = ({ since }: { since: number }): boolean => Math.abs(Date.now() - since) > DAY

/**
 * Stores entries for the current user, and keeps using that user's entries even if another user signs in later. Entries
 * survive an app restart, because phones may end the app while the user is in WeChat or a bank is processing a payment.
 *
 * `expires` returns true for entries that may be deleted after a day. All others must not be lost, for example started
 * payments. They stay whatever their age, because a phone's clock can be wrong by days. Beyond 100 entries, the oldest are
 * deleted.
 */
export function userStorage<T extends object>(kind: string, expires: (entry: T) => boolean = () => false) {
  const key = `${kind} ${storage.get('userId')}`
  type Entry = T & { since: number }

  function read(): Record<string, Entry> {
    try {
      const all = Object.entries<Entry>(JSON.parse(storage.get(key) || '{}'))
      return Object.fromEntries(all.filter(([, entry]) => !expires(entry) || !isOverDayOld(entry)))
    } catch {
      return {}
    }
  }
  function write(id: string, ...entries: Entry[]): void {
    const others = Object.entries(read()).filter(([name]) => name !== id)
    const all = [...others, ...entries.map((entry) => [id, entry] as const)]
    storage.set(key, JSON.stringify(Object.fromEntries(all.slice(-MAX_ENTRIES))))
  }

  return {
    /** Returns all entries except that with the key `but`. */
    all(but?: string): Entry[] {
      return Object.entries(read()).flatMap(([id, entry]) => (id === but ? [] : [entry]))
    },
    get: (id: string): Entry | undefined => read()[id],
    save: (id: string, value: T, since = Date.now()): void => write(id, { ...value, since }),
    remove: (id: string): void => write(id),
    /** Replaces each entry by the result of `update`. The entries keep their age. */
    updateAll(update: (entry: Entry) => Entry): void {
      for (const [id, entry] of Object.entries(read())) write(id, update(entry))
    },
  }
}
