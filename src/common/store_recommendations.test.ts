import { afterEach, expect, test, vi } from 'vitest'
import { storage } from '../platform/storage'
import { setStoreRecommendations, showsStoreRecommendations } from './store_recommendations'

const storedTexts = new Map<string, string>()
vi.spyOn(storage, 'get').mockImplementation((key) => storedTexts.get(key) ?? '')
vi.spyOn(storage, 'set').mockImplementation((key, value) => void storedTexts.set(key, value))
vi.spyOn(storage, 'remove').mockImplementation((key) => void storedTexts.delete(key))
afterEach(() => storedTexts.clear())

test('recommendations that were hidden for now return after two hours', () => {
  storedTexts.set('store_show_ls', String(Date.now() - 3_600_000))
  expect(showsStoreRecommendations()).toBe(false)
  storedTexts.set('store_show_ls', String(Date.now() - 3 * 3_600_000))
  expect(showsStoreRecommendations()).toBe(true)
  expect(storedTexts.size).toBe(0)
})

test('recommendations that were switched off in the settings stay off until they are switched on', () => {
  setStoreRecommendations(false)
  expect(showsStoreRecommendations()).toBe(false)
  setStoreRecommendations(true)
  expect(showsStoreRecommendations()).toBe(true)
})
