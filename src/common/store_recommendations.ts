import { storage } from '../platform/storage'

/** Storage key of the time at which the user hid the store recommendations. They are shown again two hours later. */
const KEY = 'store_show_ls'
const HIDDEN_FOR_MS = 7_200_000
/** A time in 2054: the recommendations stay hidden until the user switches them on again. */
const FOR_GOOD = '2655687848000'

/** Returns whether the home screen of the mall recommends stores. */
export function showsStoreRecommendations(): boolean {
  const hiddenAt = storage.get(KEY)
  if (hiddenAt && !(Date.now() - Number(hiddenAt) > HIDDEN_FOR_MS)) return false // an unreadable time hides them too
  if (hiddenAt) storage.remove(KEY)
  return true
}

export function setStoreRecommendations(on: boolean): void {
  if (on) storage.remove(KEY)
  else storage.set(KEY, FOR_GOOD)
}
