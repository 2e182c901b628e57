import type { ListedLot } from '../lot/lot_card_terms'

/** What became of a lot that was sold. Amounts are thousandths of the lot's currency. */
export interface AuctionOrder {
  id_order: number | string
  /** The lot. */
  id_goods_revision: number | string
  id_company_sales: number | string
  id_company_buyer: number | string
  /** See `STATES`. */
  state_flow: number
  /** What an open dispute is about. */
  comment_flow?: string
  price_unit: number
  money_order: number
  amount: number
  money_unit: number
  ltm_state_create: number
  /** Until when the present step has to be taken. */
  ltm_expired_at: number
}

/** Why a buyer gives up what he has won. */
export interface GiveUpReason {
  id_giveup_reason: number | string
  details_reason: string
}

/** The same in a list, with its lot. */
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
