import { storage } from '../platform/storage'

const DAY = 86_400_000
const MOST = 100

/** What nobody has told for a day is left to its user: a clock that was put back makes nothing last longer. */
export const isOverDayOld = ({ since }: { since: number }): boolean => Math.abs(Date.now() - since) > DAY

/**
 * What the device remembers, thing by thing: of who is signed in now, whoever is when it changes. It outlives the app, which
 * the phone may end while the bank or WeChat is at work. No clock ends it, for a phone's can be wrong by days; only what is
 * `passing` goes after one day. Of more than a hundred things the oldest go.
 */
export function userStorage<T extends object>(what: string, passing: (thing: T) => boolean = () => false) {
  const key = `${what} ${storage.get('userId')}`
  type Kept = T & { since: number }

  function read(): Record<string, Kept> {
    try {
      const all = Object.entries<Kept>(JSON.parse(storage.get(key) || '{}'))
      return Object.fromEntries(all.filter(([, one]) => !passing(one) || !isOverDayOld(one)))
    } catch {
      return {}
    }
  }
  function write(thing: string, ...now: Kept[]): void {
    const others = Object.entries(read()).filter(([name]) => name !== thing)
    const all = [...others, ...now.map((one) => [thing, one] as const)]
    storage.set(key, JSON.stringify(Object.fromEntries(all.slice(-MOST))))
  }

  return {
    /** All of them, `but` one. */
    all(but?: string): Kept[] {
      return Object.entries(read()).flatMap(([thing, one]) => (thing === but ? [] : [one]))
    },
    get: (thing: string): Kept | undefined => read()[thing],
    save: (thing: string, value: T, since = Date.now()): void => write(thing, { ...value, since }),
    remove: (thing: string): void => write(thing),
    /** Each becomes what `made` makes of it, and keeps its age. */
    updateAll(made: (one: Kept) => Kept): void {
      for (const [thing, one] of Object.entries(read())) write(thing, made(one))
    },
  }
}
