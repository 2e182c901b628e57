import { expect, test } from 'vitest'
import { currentPrice, leaderOf, withBids, wordFor } from './bids'

const bid = (ltm_bid: number, price_bid: number, is_accept = 1) => ({ id_auction: '8', ltm_bid, price_bid, is_accept })

test('a refused bid neither leads nor takes the lead from anybody', () => {
  const bids = [bid(3, 7_000, 0), bid(2, 6_000), bid(1, 5_000)]
  const leader = leaderOf(bids)
  expect(currentPrice(bids)).toBe(6_000)
  expect(bids.map((one) => wordFor(one, leader, false))).toEqual(['失败', '领先', '出局'])
  expect(bids.map((one) => wordFor(one, leader, true))).toEqual(['失败', '成交', '出局'])
  expect([currentPrice([bid(1, 5_000, 0)]), leaderOf([])]).toEqual([0, undefined])
})

test('a bid that was heard of stands once, in its place', () => {
  const list = [bid(30, 3), bid(10, 1)]
  expect(withBids(list, [bid(30, 3)])).toBe(list)
  expect(withBids(list, [bid(20, 2), bid(40, 4), bid(10, 1)]).map(({ price_bid }) => price_bid)).toEqual([4, 3, 2, 1])
})
