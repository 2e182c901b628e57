import { listOf } from '../../shell/server'
import type { Listing } from '../../trade/listing/listing'

/** A company's bid for a place at the top of the search results for a part number. */
export interface Bid {
  /** The bid in 1/1,000 yuan. */
  price_offer: number
  id_company: number
}

/** A listing that the user's company wants at the top of the search results, with today's bids for its part number. */
export interface TopListEntry {
  id_goods: Listing['id']
  code_goods: string
  selfOffer?: Bid | null
  /** Bids of all companies, the highest first. */
  offers?: Bid[] | null
}

/** Yesterday's winning bid for one of the first five places in the search results for a part number. */
export interface Winner {
  code_goods: string
  /** The winning bid in 1/1,000 yuan. */
  price: number
  rank: number
}

export const RANK_NAMES = ['第一名', '第二名', '第三名', '第四名', '第五名']

/** Returns the bids for a part number. The server may send the amounts as text, so they are converted to numbers. */
export const bidsOf = ({ offers }: TopListEntry): Bid[] =>
  listOf(offers).map((offer) => ({ ...offer, price_offer: Number(offer.price_offer) }))

/** Returns the bid of the user's company, or 0 if it hasn't bid. */
export const ownBid = ({ selfOffer }: TopListEntry): number => Number(selfOffer?.price_offer) || 0

/** Returns which place (1 to 5) in the search results the bid of the user's company would win now, or 0 for none. */
export function ownRank(entry: TopListEntry): number {
  if (!ownBid(entry)) return 0
  const own = entry.selfOffer!.id_company
  return (
    bidsOf(entry)
      .slice(0, RANK_NAMES.length)
      .findIndex(({ id_company }) => id_company === own) + 1
  )
}
