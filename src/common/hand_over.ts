import { storage } from '../platform/storage'

/**
 * What a screen leaves for another when it is too much for a query. Each has a key of its own, which stands once, with the
 * type of what lies under it. There are three kinds, by how it is found again; what can't be read is not there.
 */

/** Whether it lies there now. A full storage must not leave the former record in its place: it meant others. */
function leave(key: string, record: object): boolean {
  const text = JSON.stringify(record)
  storage.set(key, text)
  if (storage.get(key) === text) return true
  storage.remove(key)
  return false
}

function read<T>(key: string): T | undefined {
  try {
    const record = JSON.parse(storage.get(key))
    return Object(record) === record ? record : undefined
  } catch {
    return undefined
  }
}

/** By which a screen knows what was left for this one visit of it. */
export const visitId = (): string => String(Math.ceil(Math.random() * 1e14))

/** For one visit: only who names its id finds it, as often as he likes. */
export const forVisit = <T extends object>(key: string) => ({
  /** Gives the id, for the query of the screen that is opened; nothing when the record could not be kept. */
  leave: (record: T, ls_id = visitId()) => (leave(key, { ...record, ls_id }) ? ls_id : undefined),
  read(ls_id: string | undefined): T | undefined {
    const record = read<T & { ls_id: string }>(key)
    return ls_id && String(record?.ls_id) === ls_id ? record : undefined
  },
})

/** For whoever comes first: it is gone then. */
export const once = <T extends object>(key: string) => ({
  leave: (record: T) => leave(key, record),
  take(): T | undefined {
    const record = read<T>(key)
    storage.remove(key)
    return record
  },
})

/** For everybody, until something else is left. */
export const lasting = <T extends object>(key: string) => ({
  leave: (record: T) => leave(key, record),
  read: () => read<T>(key),
})
