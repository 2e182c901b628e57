import type { ListedLot } from '../lot/lot_card_terms'

/** Order that follows a won auction. Prices are in 1/1,000 of the lot's currency. */
export interface AuctionOrder {
  id_order: number | string
  /** Id of the lot. */
  id_goods_revision: number | string
  id_company_sales: number | string
  id_company_buyer: number | string
  /** State code, a key of `STATES`. */
  state_flow: number
  /** Text of an open dispute, written by the side that opened it. */
  comment_flow?: string
  price_unit: number
  money_order: number
  amount: number
  money_unit: number
  ltm_state_create: number
  /** Deadline of the current step, as a timestamp in ms. */
  ltm_expired_at: number
}

/** Reason that a buyer can choose when he cancels his order. */
export interface GiveUpReason {
  id_giveup_reason: number | string
  details_reason: string
}

/** Auction order as the order lists return it, with data of its lot. */
export interface ListedOrder extends ListedLot {
  id_order: number | string
  ltm_order_create: number
  state_order: number
  name_goods: string
  url_pic?: string
  amount: number
  amount_quantifier?: string
  price?: number
  price_unit?: number
  money_order?: number
  money_unit: number
}
