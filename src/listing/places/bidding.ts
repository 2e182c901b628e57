import { $counter, moneyText, normalizeAmount } from '../../common/money'
import { bidsOf, ownBid, RANK_NAMES, type TopListEntry } from './top_list'

// Bids for the first five places in the search results. All amounts in this file are in 1/1,000 yuan.
export const MIN_BID = 990
export const BID_STEP = 10

/** Converts typed yuan to 1/1,000 yuan, rounded to 0.01 yuan. Returns 0, an invalid bid, if the text isn't a number. */
export function parseBid(text: string): number {
  const yuan = $counter.numToFixed(normalizeAmount(text), 1, 2)
  return Number.isFinite(yuan) ? $counter.numPrecision(yuan, 1_000) : 0
}

/** Returns why a bid would be refused, or undefined if it is valid. */
export function bidError(bid: number, entry: TopListEntry): string | undefined {
  if (bid < MIN_BID) return '最低出价不可小于0.99元'
  const offers = bidsOf(entry)
  if (offers.some(({ price_offer }) => price_offer === bid)) return '这个价格已经有人出过了'
  const own = ownBid(entry)
  if (own) return bid > own ? undefined : '您已经出过更高的价格了'
  const last = offers[RANK_NAMES.length - 1]
  return last && bid <= last.price_offer ? '您的出价过低' : undefined
}

/**
 * Returns the lowest bid that takes a place at the top of the search results. `place`: 0 for the first place. If the
 * company already holds this place or a higher one, `high` is true and `bid` is the company's current bid.
 */
export function bidForPlace(place: number, entry: TopListEntry): { bid: number; high?: true } {
  const offers = bidsOf(entry)
  const there = offers[place]
  let bid = there ? there.price_offer + BID_STEP : MIN_BID
  // Two companies can't bid the same amount. So `bid` is raised as long as a company on a higher place has bid this
  // amount.
  for (const { price_offer } of offers.slice(0, place).reverse()) if (price_offer === bid) bid += BID_STEP
  const own = ownBid(entry)
  return offers.length && own >= bid ? { bid: own, high: true } : { bid }
}

/** Row of the form for bids: a listing with its current bids (`entry`), and the bid that the user is entering. */
export interface BidRow {
  entry: TopListEntry
  /** Text of the input field. `bid` is the amount that was last read from this text, and that is sent. */
  my_price: string
  bid: number
  /** Whether `bid` was valid at its last check by `check_price`. */
  right: boolean
}

const formatBid = (bid: number) => moneyText(bid, { unit: 'milli', decimals: 2 })

export const newRow = (entry: TopListEntry): BidRow => ({
  entry,
  my_price: formatBid(MIN_BID),
  bid: MIN_BID,
  right: true,
})

/** Sets a row's bid and the text of its input field, and checks the bid. Returns the error, or undefined if valid. */
export function check_price(row: BidRow, bid = parseBid(row.my_price)): string | undefined {
  const why = bidError(bid, row.entry)
  Object.assign(row, { bid, my_price: formatBid(bid), right: !why })
  return why
}

/** Returns whether the input field contains a newly typed text, which `check_price` hasn't yet converted to `bid`. */
export const isTyping = ({ my_price, bid }: BidRow): boolean => my_price !== formatBid(bid)
