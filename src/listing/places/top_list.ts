import { listOf } from '../../shell/server'
import type { Listing } from '../../trade/listing/listing'

/** What a company offers for a part number today, in 1/1,000 yuan. */
export interface Bid {
  price_offer: number
  id_company: number
}

/** A listing that its company wants to see on top of the search. */
export interface TopListEntry {
  id_goods: Listing['id']
  code_goods: string
  selfOffer?: Bid | null
  /** The highest first. */
  offers?: Bid[] | null
}

/** Who came first yesterday. */
export interface Winner {
  code_goods: string
  /** In 1/1,000 yuan. */
  price: number
  rank: number
}

export const RANK_NAMES = ['第一名', '第二名', '第三名', '第四名', '第五名']

/** An amount that comes as text is a number here: it is raised, and compared with bids. */
export const bidsOf = ({ offers }: TopListEntry): Bid[] =>
  listOf(offers).map((offer) => ({ ...offer, price_offer: Number(offer.price_offer) }))

/** What the company itself offers; 0 is no offer. */
export const ownBid = ({ selfOffer }: TopListEntry): number => Number(selfOffer?.price_offer) || 0

/** Which of the five places it holds; 0 is none. */
export function ownRank(entry: TopListEntry): number {
  if (!ownBid(entry)) return 0
  const own = entry.selfOffer!.id_company
  return (
    bidsOf(entry)
      .slice(0, RANK_NAMES.length)
      .findIndex(({ id_company }) => id_company === own) + 1
  )
}
