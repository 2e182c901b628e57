import { expect, test } from 'vitest'
import { bidError, bidForPlace, parseBid } from './bidding'
import type { TopListEntry } from './top_list'

/** Makes a listing with its bids, all in 1/1,000 yuan. `offers`: all bids. `own`: the bid of the user's company. */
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
])('the text "%s" becomes a bid of %i', (text, bid) => expect(parseBid(text)).toBe(bid))

const FIVE = [1900, 1800, 1700, 1600, 1500]
test.each([
  ['a bid below the minimum is refused', 980, entry([]), '最低出价不可小于0.99元'],
  ['the minimum is accepted if there are no bids', 990, entry([]), undefined],
  ['a bid equal to the fifth is refused', 1500, entry(FIVE), '这个价格已经有人出过了'],
  ['a bid below the fifth is refused', 1400, entry(FIVE), '您的出价过低'],
  ['a bid just above the fifth is accepted', 1510, entry(FIVE), undefined],
  ['a bid equal to the third is refused', 1700, entry(FIVE), '这个价格已经有人出过了'],
  ['a company may raise its own bid without reaching the fifth place', 1300, entry(FIVE, 1200), undefined],
  ["a company can't lower its own bid", 1100, entry(FIVE, 1200), '您已经出过更高的价格了'],
  ["the leading company can't repeat another company's bid", 1400, entry([1500, 1400], 1500), '这个价格已经有人出过了'],
])('%s', (_, bid, of, refusal) => expect(bidError(bid, of)).toBe(refusal))

test.each([
  ['a bid for the third place skips all taken amounts', 2, entry([1020, 1010, 1000]), { bid: 1030 }],
  ['a bid for the third place takes the lowest free amount', 2, entry([1050, 1010, 1000]), { bid: 1020 }],
  ['a free place costs one step more if the minimum bid is taken', 3, entry([990]), { bid: 1000 }],
  ['a free place costs the minimum bid if nobody has bid', 0, entry([]), { bid: 990 }],
  ['a company that holds a higher place keeps its bid', 1, entry([1500, 1400], 1500), { bid: 1500, high: true }],
  [
    'bids that the server sends as text are treated as numbers',
    0,
    JSON.parse('{"offers":[{"price_offer":"1020"}]}'),
    { bid: 1030 },
  ],
])('%s', (_, place, of, bid) => expect(bidForPlace(place, of)).toEqual(bid))
