import { windowStorage } from '../platform/storage'

/**
 * What a screen leaves for another of its window when it is too much for a query. Each has a key of its own, which stands
 * once, with the type of what lies under it. There are three kinds, by how it is found again; what can't be read is not
 * there. All goes when somebody else signs in.
 */

const leave = (key: string, record: object): void => windowStorage.set(key, JSON.stringify(record))

function read<T>(key: string): T | undefined {
  try {
    const record = JSON.parse(windowStorage.get(key))
    return Object(record) === record ? record : undefined
  } catch {
    return undefined
  }
}

/** By which a screen knows what was left for this one visit of it. Drawn from its own id, it outlives a reload of the page. */
export const newVisitId = (random = Math.random()): string => String(Math.ceil(random * 1e14))

/** For one visit: only who names its id finds it, as often as he likes. */
export const visitStorage = <T extends object>(key: string) => ({
  /** Gives the id, for the query of the screen that is opened. */
  save(record: T, ls_id = newVisitId()): string {
    leave(key, { ...record, ls_id })
    return ls_id
  },
  read(ls_id: string | undefined): T | undefined {
    const record = read<T & { ls_id: string }>(key)
    return ls_id && String(record?.ls_id) === ls_id ? record : undefined
  },
})

/** For whoever comes first: it is gone then. */
export const oneTimeStorage = <T extends object>(key: string) => ({
  save: (record: T) => leave(key, record),
  take(): T | undefined {
    const record = read<T>(key)
    windowStorage.remove(key)
    return record
  },
})

/** For everybody, until something else is left. */
export const lastingStorage = <T extends object>(key: string) => ({
  save: (record: T) => leave(key, record),
  read: () => read<T>(key),
})
