import { expect, test } from 'vitest'
import type { Offer } from '../../trade/listing/listing'
import { selectOffer, showSelectedFirst, type StoreOffers } from './selection'

const groups = (count: number): StoreOffers[] =>
  Array.from({ length: count }, (_, n) => ({
    known: true,
    offers: [1, 2, 3].map((m) => ({ id: n * 10 + m }) as Offer),
  }))

test('offers of at most ten stores can be selected, and only one offer of each store', () => {
  const list = groups(11)
  for (const group of list.slice(0, 10)) expect(selectOffer(list, group, group.offers[0]!)).toBe(true)
  expect(selectOffer(list, list[10]!, list[10]!.offers[0]!)).toBe(false)

  const [first] = list as [StoreOffers]
  expect(selectOffer(list, first, first.offers[1]!)).toBe(true) // allowed: the first offer is swapped for another
  expect(list.filter(({ ticked }) => ticked)).toHaveLength(10)
  expect(selectOffer(list, first, first.offers[2]!)).toBe(false) // refused: only the first offer can be swapped
  expect(selectOffer(list, first, first.offers[1]!)).toBe(true) // deselects the offer
  expect(selectOffer(list, list[10]!, list[10]!.offers[2]!)).toBe(true)
})

test('the selected offer becomes the first one of its store', () => {
  const [group] = groups(1) as [StoreOffers]
  showSelectedFirst(group)
  selectOffer([group], group, group.offers[2]!)
  showSelectedFirst(group)
  expect(group.offers.map(({ id }) => id)).toEqual([3, 1, 2])
})
