import { expect, test } from 'vitest'
import { bidError, bidForPlace, parseBid } from './bidding'
import type { TopListEntry } from './top_list'

/** Offers in 1/1,000 yuan, of which one may be one's own. */
const entry = (offers: number[], own?: number): TopListEntry => ({
  id_goods: 1,
  code_goods: 'LM358DR',
  offers: offers.map((price_offer, n) => ({ price_offer, id_company: price_offer === own ? 7 : 100 + n })),
  selfOffer: own === undefined ? undefined : { price_offer: own, id_company: 7 },
})

test.each([
  ['1.5', 1500],
  ['2.01', 2010],
  ['0.994', 990],
  ['', 0],
  ['abc', 0],
  ['1e999', 0],
])('typed "%s" is a bid of %i', (text, bid) => expect(parseBid(text)).toBe(bid))

const FIVE = [1900, 1800, 1700, 1600, 1500]
test.each([
  ['below the least', 980, entry([]), '最低出价不可小于0.99元'],
  ['the least where nobody bids', 990, entry([]), undefined],
  ['as much as the fifth', 1500, entry(FIVE), '这个价格已经有人出过了'],
  ['less than the fifth', 1400, entry(FIVE), '您的出价过低'],
  ['just above the fifth', 1510, entry(FIVE), undefined],
  ['as much as the third', 1700, entry(FIVE), '这个价格已经有人出过了'],
  ['above the own offer, which is out of the five', 1300, entry(FIVE, 1200), undefined],
  ['below the own offer', 1100, entry(FIVE, 1200), '您已经出过更高的价格了'],
  ['below the own offer, as much as another', 1400, entry([1500, 1400], 1500), '这个价格已经有人出过了'],
])('%s', (_, bid, of, refusal) => expect(bidError(bid, of)).toBe(refusal))

test.each([
  ['the third, with those above close by', 2, entry([1020, 1010, 1000]), { bid: 1030 }],
  ['the third, with room below the first', 2, entry([1050, 1010, 1000]), { bid: 1020 }],
  ['a free place below an offer of the least', 3, entry([990]), { bid: 1000 }],
  ['a place where nobody bids', 0, entry([]), { bid: 990 }],
  ['a place that one stands above', 1, entry([1500, 1400], 1500), { bid: 1500, high: true }],
  ['one whose offer comes as text', 0, JSON.parse('{"offers":[{"price_offer":"1020"}]}'), { bid: 1030 }],
])('to beat %s', (_, place, of, bid) => expect(bidForPlace(place, of)).toEqual(bid))
