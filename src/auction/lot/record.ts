/** What is sold by auction. It is known by the id of its revision, `id_goods_revision`. */
export interface Lot {
  name_goods: string
  id_company: number | string
  id_division: number | string
  /** The `val_catelog` of its category. */
  catelog_goods: string
  ltm_auction_start: number
  ltm_auction_end: number
  /** 1: who buys it has to prove that he may handle such goods. */
  is_green: number
  has_tax: number
  day_duration_deal: number
  type_delivery: number
  state_goods: number
}

/** What it is sold for. Amounts are thousandths of the lot's currency; the deposit's, of a yuan. */
export interface AuctionTerms {
  money_start: number
  money_step: number
  money_deposit: number
  /** 1: prices are for one piece, otherwise for everything. */
  is_unit_price: number
  amount_goods: number
  amount_quantifier: string
  /** Minutes. */
  dura_auction: number
  /** How often the end has been put off. */
  delay_times: number
  /** See `money_unit`. */
  money_unit: number
}

export interface Bid {
  /** Counts the lot's bids. */
  ordinal_bid?: number
  /** The number under which somebody bids for this lot. */
  id_auction: string
  /** 0: it was refused. */
  is_accept: number
  price_bid: number
  ltm_bid: number
}

/** Where a lot stands in the lists of buyers. */
export const LOT_STATES: Record<number, { tag: string; look: string } | undefined> = {
  6: { tag: '竞买中', look: 'accent' },
  7: { tag: '即将开始', look: 'good' },
  8: { tag: '已经结束', look: '' },
  10: { tag: '已经结束', look: '' },
}

/** A lot that a search has found. */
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

/** A lot that somebody follows, and since when. */
export interface FollowedLot {
  id_goods_revision: number | string
  ltm_create: number
  url_pic: string
  state_goods: number
  name_goods: string
  id_division: number | string
}
