import { listOf } from '../../shell/server'
import type { Listing } from '../../trade/listing/listing'

/** A company's bid of today for a part number. */
export interface Bid {
  /** In 1/1,000 yuan. */
  price_offer: number
  id_company: number
}

/** A listing that its company wants at the top of the search results, with today's bids for its part number. */
export interface TopListEntry {
  id_goods: Listing['id']
  code_goods: string
  selfOffer?: Bid | null
  /** Bids of all companies, the highest first. */
  offers?: Bid[] | null
}

/** A bid of yesterday that won one of the five places. */
export interface Winner {
  code_goods: string
  /** In 1/1,000 yuan. */
  price: number
  rank: number
}

export const RANK_NAMES = ['第一名', '第二名', '第三名', '第四名', '第五名']

/** Returns the bids for a part number. The server may send amounts as text; here they become numbers to calculate with. */
export const bidsOf = ({ offers }: TopListEntry): Bid[] =>
  listOf(offers).map((offer) => ({ ...offer, price_offer: Number(offer.price_offer) }))

/** Returns the bid of the user's company, or 0 if it hasn't bid. */
export const ownBid = ({ selfOffer }: TopListEntry): number => Number(selfOffer?.price_offer) || 0

/** Returns which of the five places the user's company holds, or 0 for none. */
export function ownRank(entry: TopListEntry): number {
  if (!ownBid(entry)) return 0
  const own = entry.selfOffer!.id_company
  return (
    bidsOf(entry)
      .slice(0, RANK_NAMES.length)
      .findIndex(({ id_company }) => id_company === own) + 1
  )
}
