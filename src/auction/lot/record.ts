/** A lot: goods that are sold by auction. Requests and routes identify it by `id_goods_revision`. */
export interface Lot {
  name_goods: string
  id_company: number | string
  id_division: number | string
  /** The `val_catelog` of the lot's category. */
  catelog_goods: string
  ltm_auction_start: number
  ltm_auction_end: number
  /** 1: the buyer must present an environmental certificate. */
  is_green: number
  has_tax: number
  day_duration_deal: number
  type_delivery: number
  state_goods: number
}

/** Prices and rules of an auction. Amounts are in 1/1,000 of the lot's currency, the deposit in 1/1,000 yuan. */
export interface AuctionTerms {
  money_start: number
  money_step: number
  money_deposit: number
  /** 1: prices are per piece. Otherwise they are for the whole lot. */
  is_unit_price: number
  amount_goods: number
  amount_quantifier: string
  /** Planned length of the auction, in minutes. */
  dura_auction: number
  /** How often late bids have postponed the end. */
  delay_times: number
  /** Code of the currency, which the function `money_unit` turns into a sign such as ¥. */
  money_unit: number
}

export interface Bid {
  /** Number of the bid within its auction, starting with 1. */
  ordinal_bid?: number
  /** The bidder's number in this auction, shown instead of his company's name. */
  id_auction: string
  /** 1: the bid was accepted. 0: refused. */
  is_accept: number
  price_bid: number
  ltm_bid: number
}

/** Tags that show buyers the state of a lot, keyed by `state_goods`. */
export const LOT_STATES: Record<number, { tag: string; look: string } | undefined> = {
  6: { tag: '竞买中', look: 'accent' },
  7: { tag: '即将开始', look: 'good' },
  8: { tag: '已经结束', look: '' },
  10: { tag: '已经结束', look: '' },
}

export interface FoundLot {
  id_goods_revision: number | string
  url_pic: string
  name_goods: string
  id_division: number | string
  amount_bid: number
  amount_interested: number
  state_goods: number
  money_unit: number
  price: number
}

/** A lot that the user follows; `ltm_create` is when he began to follow it. */
export interface FollowedLot {
  id_goods_revision: number | string
  ltm_create: number
  url_pic: string
  state_goods: number
  name_goods: string
  id_division: number | string
}
