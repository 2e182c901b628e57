import { storage } from '../platform/storage'

const DAY = 86_400_000

/**
 * What the device remembers for some days, thing by thing: of who is signed in now, whoever is when it changes. It outlives
 * the app, which the phone may end while the bank or WeChat is at work. One day is too short for money: the phone's clock
 * can have been wrong by as much, and is set right.
 */
export function remembered<T extends object>(what: string, days = 7) {
  const key = `${what} ${storage.get('userId')}`
  const write = (all: object) => storage.set(key, JSON.stringify(all))

  function read(): Record<string, T & { since: number }> {
    try {
      const all = Object.entries<T & { since: number }>(JSON.parse(storage.get(key) || '{}'))
      return Object.fromEntries(all.filter(([, { since }]) => Date.now() - since < days * DAY))
    } catch {
      return {}
    }
  }

  return {
    all: () => Object.values(read()),
    get: (thing: string): (T & { since: number }) | undefined => read()[thing],
    keep: (thing: string, value: T): void => write({ ...read(), [thing]: { ...value, since: Date.now() } }),
    forget(thing: string): void {
      const all = read()
      delete all[thing]
      write(all)
    },
  }
}
