import { storage } from '../platform/storage'

/** Storage key of the time (in ms) at which the user hid the store recommendations. They return two hours later. */
const KEY = 'store_show_ls'
const HIDDEN_FOR_MS = 7_200_000
/** Stored when the user switches the recommendations off. This time is in 2054, so they stay hidden until switched on. */
const FOR_GOOD = '2655687848000'

/** Returns whether the home screen of the mall recommends stores. */
export function showsStoreRecommendations(): boolean {
  const hiddenAt = storage.get(KEY)
  if (hiddenAt && !(Date.now() - Number(hiddenAt) > HIDDEN_FOR_MS)) return false // an unreadable time also counts as hidden
  if (hiddenAt) storage.remove(KEY)
  return true
}

export function setStoreRecommendations(on: boolean): void {
  if (on) storage.remove(KEY)
  else storage.set(KEY, FOR_GOOD)
}
