import { storage } from '../../platform/storage'

/** One text that was searched for; `d_show` while its delete mark is shown. */
export interface PastSearch {
  t: string
  d_show: boolean
}

const keyOf = (kind: string) => `search_history_${kind}`

/** The searches of one kind, newest first. A stored text that makes no sense leaves the list as it was. */
export function readHistory(kind: string, known: PastSearch[] = []): PastSearch[] {
  try {
    const list = JSON.parse(storage.get(keyOf(kind)) || '[]')
    return Array.isArray(list) ? list.filter((entry) => typeof entry?.t === 'string') : known
  } catch {
    return known
  }
}

export const writeHistory = (kind: string, list: PastSearch[]): void => storage.set(keyOf(kind), JSON.stringify(list))

/** Puts a text first, once, and keeps the newest. */
export const addToHistory = (list: PastSearch[], t: string, most = 10): PastSearch[] =>
  [{ t, d_show: false }, ...list.filter((entry) => entry.t !== t)].slice(0, most)
