import { type ApiResponse, listOf } from '../../shell/server'
import { askOrderOfLot, askRejectionReasons, askTerms, askValuation } from '../api'
import type { ListedLot } from '../lot/lot_card_terms'
import { isDraft, isSentBack, type LotState } from '../lot/states'

/** The platform's estimate of a lot's price, in 1/1,000 of the lot's currency, with an explanation in HTML. */
export interface Valuation {
  price: number
  evaluate_desc?: string
}
/** Reason why the platform rejected a lot in its review. */
export interface RejectionReason {
  reason_meta: string
  reason_detail?: string
}

/**
 * Lot in the list of its seller. If the user has opened the lot from a message, all fields except the id are missing.
 */
export interface OwnLot extends LotState, ListedLot {
  name_goods?: string
  url_pic?: string | null
  ltm_create?: number
  /** 0: the lot hasn't been published again yet. An unsold lot can be published again only once. */
  flag_edit?: number | string
  money_unit?: number
  /** Starting price, or the final price of a sold lot; in 1/1,000 of the lot's currency. */
  price_simple?: number
  amount_simple?: number
  amount_quantifier?: string

  // `result` and `id_order` are loaded when the lot's card is shown.
  result?: Valuation | RejectionReason[]
  id_order?: number | string
}

async function readValuation(lot: OwnLot) {
  const response = await askValuation(lot.id_goods_revision)
  if (response?.res !== 's' || !response.data) return response
  if (lot.money_unit === undefined) {
    const terms = await askTerms(lot.id_goods_revision)
    lot.money_unit = terms?.data?.money_unit // for the currency sign of the price
  }
  lot.result = response.data
  return response
}
async function readReasons(lot: OwnLot) {
  const response = await askRejectionReasons(lot.id_goods_revision)
  const reasons = listOf(response?.data)
  if (reasons.length) lot.result = reasons
  return response
}

/**
 * Loads the valuation or the rejection reasons of a lot into `lot.result`. Requests both if the lot was opened from a
 * message, because its state is unknown then.
 */
export async function loadReviewResult(lot: OwnLot): Promise<ApiResponse<OwnLot['result'] | null> | undefined> {
  const answers = await Promise.all([
    ...(isSentBack(lot.state_goods) ? [] : [readValuation(lot)]),
    ...(isDraft(lot.state_goods) ? [] : [readReasons(lot)]),
  ])
  const wrong = answers.find((response) => response?.res !== 's')
  return lot.result || !answers.includes(wrong) ? { res: 's', data: lot.result ?? null } : (wrong as ApiResponse<null>)
}

export async function loadOrderId(lot: OwnLot): Promise<ApiResponse | undefined> {
  const response = await askOrderOfLot(lot.id_goods_revision)
  if (response?.res === 's' && response.data) lot.id_order = response.data.id_order
  return response
}
