import { storage } from '../platform/storage'

/** Holds the moment at which stores were last told not to recommend themselves. After two hours that is over. */
const KEY = 'store_show_ls'
const OVER = 7_200_000
const FOR_GOOD = '2655687848000'

/** Whether the mall's home recommends stores to this user. */
export function showsStoreRecommendations(): boolean {
  const since = storage.get(KEY)
  if (since && !(Date.now() - Number(since) > OVER)) return false // also when it is no time at all
  if (since) storage.remove(KEY)
  return true
}

export function setStoreRecommendations(on: boolean): void {
  if (on) storage.remove(KEY)
  else storage.set(KEY, FOR_GOOD)
}
