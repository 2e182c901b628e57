import { expect, test } from 'vitest'
import type { Offer } from '../../trade/listing/listing'
import { selectOffer, showSelectedFirst, type StoreOffers } from './selection'

const groups = (count: number): StoreOffers[] =>
  Array.from({ length: count }, (_, n) => ({
    known: true,
    offers: [1, 2, 3].map((m) => ({ id: n * 10 + m }) as Offer),
  }))

test('at most ten stores can be selected, and one offer of each', () => {
  const list = groups(11)
  for (const group of list.slice(0, 10)) expect(selectOffer(list, group, group.offers[0]!)).toBe(true)
  expect(selectOffer(list, list[10]!, list[10]!.offers[0]!)).toBe(false)

  const [first] = list as [StoreOffers]
  expect(selectOffer(list, first, first.offers[1]!)).toBe(true) // the selection moves from the first offer to this one
  expect(list.filter(({ ticked }) => ticked)).toHaveLength(10)
  expect(selectOffer(list, first, first.offers[2]!)).toBe(false) // refused: the selection can only move away from the first offer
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
