import { expect, test } from 'vitest'
import { bidStatusText, currentPrice, insertBid, leadingBid, reuseRecords } from './bids'

const bid = (ltm_bid: number, price_bid: number, is_accept = 1) => ({ id_auction: '8', ltm_bid, price_bid, is_accept })

test('a refused bid changes neither the leader nor the price', () => {
  const bids = [bid(3, 7_000, 0), bid(2, 6_000), bid(1, 5_000)]
  const leader = leadingBid(bids)
  expect(currentPrice(bids)).toBe(6_000)
  expect(bids.map((one) => bidStatusText(one, leader, false))).toEqual(['失败', '领先', '出局'])
  expect(bids.map((one) => bidStatusText(one, leader, true))).toEqual(['失败', '成交', '出局'])
  expect([currentPrice([bid(1, 5_000, 0)]), leadingBid([])]).toEqual([0, undefined])
})

test('a bid from the socket is inserted once, and sorted by its time', () => {
  const list = [bid(30, 3), bid(10, 1)]
  expect(insertBid(list, bid(30, 3))).toBe(list)
  const more = [bid(20, 2), bid(40, 4), bid(10, 1), bid(5, 0)].reduce(insertBid, list)
  expect(more.map(({ price_bid }) => price_bid)).toEqual([4, 3, 2, 1, 0])
})

test('a list that was loaded again keeps the objects of unchanged bids', () => {
  const known = [bid(20, 2), bid(10, 1)]
  const [newest, refused, same] = reuseRecords([bid(30, 3), bid(20, 2, 0), bid(10, 1)], known)
  expect([newest!.price_bid, refused!.is_accept]).toEqual([3, 0])
  expect(same).toBe(known[1])
})
