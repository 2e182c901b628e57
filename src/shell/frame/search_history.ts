import { storage } from '../../platform/storage'

/** A past search. `t`: its text. `d_show`: its delete button is visible. */
export interface PastSearch {
  t: string
  d_show: boolean
}

const keyOf = (kind: string) => `search_history_${kind}`

/** Returns the stored searches of a kind such as "ic", newest first, or `known` if the stored data are invalid. */
export function readHistory(kind: string, known: PastSearch[] = []): PastSearch[] {
  try {
    const list = JSON.parse(storage.get(keyOf(kind)) || '[]')
    return Array.isArray(list) ? list.filter((entry) => typeof entry?.t === 'string') : known
  } catch {
    return known
  }
}

export const writeHistory = (kind: string, list: PastSearch[]): void => storage.set(keyOf(kind), JSON.stringify(list))

/** Returns the list with `t` at the front, without an older entry for the same text, and cut to `most` entries. */
export const addToHistory = (list: PastSearch[], t: string, most = 10): PastSearch[] =>
  [{ t, d_show: false }, ...list.filter((entry) => entry.t !== t)].slice(0, most)
