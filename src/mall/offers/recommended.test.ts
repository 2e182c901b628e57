import { expect, test } from 'vitest'
import { lowestPrices, readDesignated, readRecommended, shuffle, toPages } from './recommended'

const now = Date.parse('2026-06-01')

test('designated listings are read from the hand-written file, except those whose last day is over or unreadable', () => {
  const text = `var a = \r\n    [
    {"id": "7", 'id_company': '2102', "day": "2026-07-01", "name": "A"},
    {"id": "8", "id_company": "2102", "day": "2026-07-01", "name": "company id in double quotes"},
    {"id": "9", 'id_company': '2102', "day": "2026-05-01", "name": "expired"},
    {"id": "10", 'id_company': '2102', "day": "2026-07-01"}
  ]; var b = [{"id": "11", "day": "2026-07-01",}]`
  expect(readDesignated(text, now).map(({ id, id_company }) => [id, id_company])).toEqual([
    ['7', '2102'],
    ['8', ''],
  ])
  expect(readDesignated('<html></html>', now)).toEqual([])
})

test('all stores that are still recommended are shown; expired ones only fill up the list to fifteen', () => {
  const list = (future: number) =>
    `var shops = ${JSON.stringify(
      Array.from({ length: 30 }, (_, id) => ({
        id,
        day: new Date(now + (id < 12 + future ? id + 1 : id - 90) * 86_400_000).toISOString(),
      })),
    )}`
  const chosen = (future: number) => readRecommended(list(future), now).map(({ id }) => id)
  expect(chosen(0)).toEqual([29, 28, 27, 26, 25, 24, 23, 22, 21, 20, 19, 18, 17, 16, 15])
  expect(chosen(17)).toHaveLength(17)
  expect(readRecommended('var shops = [{"id":1}]', now)).toEqual([])
  expect(readRecommended('var shops = nothing', now)).toEqual([])
})

test('stores fill pages of three, and no page contains a store twice until they are shuffled', () => {
  const stores = Array.from({ length: 16 }, (_, n) => n)
  const pages = toPages(stores)
  expect(pages.map((page) => page.length)).toEqual([3, 3, 3, 3, 3, 3])
  expect(pages[5]![0]).toBe(15)
  expect(new Set(pages[5]).size).toBe(3)
  expect(toPages([1, 2])).toEqual([[1, 2]])
  expect(toPages([])).toEqual([])

  expect(shuffle(stores)).toHaveLength(6)
  expect(stores).toHaveLength(18)
  expect(new Set(stores).size).toBe(16)
  expect(shuffle([])).toEqual([])
})

test('the lowest price is found for each currency, ignoring missing prices', () => {
  const tier = (price_cn: number, price_hk: number) => ({ quantity: 1, price_cn, price_hk })
  expect(lowestPrices([tier(78_100, 0), tier(66_200, 9_000), tier(0, 8_800)])).toEqual({
    price_cn_min: 66_200,
    price_hk_min: 8_800,
  })
  expect(lowestPrices([tier(0, 0)])).toEqual({ price_cn_min: undefined, price_hk_min: undefined })
})
