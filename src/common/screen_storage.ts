import { windowStorage } from '../platform/storage'

/**
 * Passes data from one screen to another if the data is too large for the query. Other windows can't read it. Declare each
 * storage key once, with the type of its data, by `visitStorage`, `oneTimeStorage` or `lastingStorage`. Unreadable data
 * counts as missing, and all data is deleted when another user signs in.
 */

const write = (key: string, record: object): void => windowStorage.set(key, JSON.stringify(record))

function read<T>(key: string): T | undefined {
  try {
    const record = JSON.parse(windowStorage.get(key))
    return Object(record) === record ? record : undefined
  } catch {
    return undefined
  }
}

/**
 * Returns an id for one visit (one opening of a screen), under which data is saved for this visit alone. The id is random,
 * unless you pass `screen.id`: then you get the same id again after a page reload.
 */
export const newVisitId = (random = Math.random()): string => String(Math.ceil(random * 1e14))

/** Storage for one visit of a screen: the data can be read only with the visit's id, as often as needed. */
export const visitStorage = <T extends object>(key: string) => ({
  /** Saves the data and returns the visit id, which the opened screen gets in its query. */
  save(record: T, ls_id = newVisitId()): string {
    write(key, { ...record, ls_id })
    return ls_id
  },
  read(ls_id: string | undefined): T | undefined {
    const record = read<T & { ls_id: string }>(key)
    return ls_id && String(record?.ls_id) === ls_id ? record : undefined
  },
})

/** Storage that is emptied when its data is read. */
export const oneTimeStorage = <T extends object>(key: string) => ({
  save: (record: T) => write(key, record),
  take(): T | undefined {
    const record = read<T>(key)
    windowStorage.remove(key)
    return record
  },
})

/** Storage whose data every screen can read until it is overwritten. */
export const lastingStorage = <T extends object>(key: string) => ({
  save: (record: T) => write(key, record),
  read: () => read<T>(key),
})
