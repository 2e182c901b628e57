import { afterEach, expect, test, vi } from 'vitest'
import { storage } from '../platform/storage'
import { setStoreRecommendations, showsStoreRecommendations } from './store_recommendations'

const kept = new Map<string, string>()
vi.spyOn(storage, 'get').mockImplementation((key) => kept.get(key) ?? '')
vi.spyOn(storage, 'set').mockImplementation((key, value) => void kept.set(key, value))
vi.spyOn(storage, 'remove').mockImplementation((key) => void kept.delete(key))
afterEach(() => kept.clear())

test('a mark that only said "not now" is over after two hours', () => {
  kept.set('store_show_ls', String(Date.now() - 3_600_000))
  expect(showsStoreRecommendations()).toBe(false)
  kept.set('store_show_ls', String(Date.now() - 3 * 3_600_000))
  expect(showsStoreRecommendations()).toBe(true)
  expect(kept.size).toBe(0)
})

test('the switch holds until it is turned again', () => {
  setStoreRecommendations(false)
  expect(showsStoreRecommendations()).toBe(false)
  setStoreRecommendations(true)
  expect(showsStoreRecommendations()).toBe(true)
})
