import { storage } from '../platform/storage'

const DAY = 86_400_000

/**
 * What the device remembers for a day, thing by thing: of who is signed in now, whoever is when it changes. It outlives the
 * app, which the phone may end while the bank or WeChat is at work.
 */
export function remembered<T extends object>(what: string) {
  const key = `${what} ${storage.get('userId')}`
  const write = (all: object) => storage.set(key, JSON.stringify(all))

  function read(): Record<string, T & { since: number }> {
    try {
      const all = Object.entries<T & { since: number }>(JSON.parse(storage.get(key) || '{}'))
      return Object.fromEntries(all.filter(([, { since }]) => Date.now() - since < DAY))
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
