import { $counter, moneyText, normalizeAmount } from '../../common/money'
import { bidsOf, ownBid, RANK_NAMES, type TopListEntry } from './top_list'

// All amounts in 1/1,000 yuan.
export const MIN_BID = 990
export const BID_STEP = 10

/** What was typed, to the fen; what can't be read is 0, which no bid can be. */
export function parseBid(text: string): number {
  const yuan = $counter.numToFixed(normalizeAmount(text), 1, 2)
  return Number.isFinite(yuan) ? $counter.numPrecision(yuan, 1_000) : 0
}

/** Why a bid can't be made; nothing when it can. */
export function bidError(bid: number, entry: TopListEntry): string | undefined {
  if (bid < MIN_BID) return '最低出价不可小于0.99元'
  const offers = bidsOf(entry)
  if (offers.some(({ price_offer }) => price_offer === bid)) return '这个价格已经有人出过了'
  const own = ownBid(entry)
  if (own) return bid > own ? undefined : '您已经出过更高的价格了'
  const last = offers[RANK_NAMES.length - 1]
  return last && bid <= last.price_offer ? '您的出价过低' : undefined
}

/** The least that takes a place, counted from 0. `high`: the company stands there or above already, with this offer. */
export function bidForPlace(place: number, entry: TopListEntry): { bid: number; high?: true } {
  const offers = bidsOf(entry)
  const there = offers[place]
  let bid = there ? there.price_offer + BID_STEP : MIN_BID
  // Nobody may offer the same: those above are passed from below.
  for (const { price_offer } of offers.slice(0, place).reverse()) if (price_offer === bid) bid += BID_STEP
  const own = ownBid(entry)
  return offers.length && own >= bid ? { bid: own, high: true } : { bid }
}

/** A part number with the bid that is being made for it. */
export interface BidRow {
  entry: TopListEntry
  /** As it is typed; only the bid itself counts. */
  my_price: string
  bid: number
  /** It was not refused when it was last tested. */
  right: boolean
}

const written = (bid: number) => moneyText(bid, { unit: 'milli', decimals: 2 })

export const newRow = (entry: TopListEntry): BidRow => ({
  entry,
  my_price: written(MIN_BID),
  bid: MIN_BID,
  right: true,
})

/** Brings a bid into its form and tests it. Gives why it can't be made. */
export function check_price(row: BidRow, bid = parseBid(row.my_price)): string | undefined {
  const why = bidError(bid, row.entry)
  Object.assign(row, { bid, my_price: written(bid), right: !why })
  return why
}

/** Whether what stands in the field has not been tested yet. */
export const isTyping = ({ my_price, bid }: BidRow): boolean => my_price !== written(bid)
