import { type ApiResponse, listOf } from '../../shell/server'
import { askOrderOfLot, askRejectionReasons, askTerms, askValuation } from '../api'
import type { ListedLot } from '../lot/lot_card_terms'
import { isDraft, isSentBack, type LotState } from '../lot/states'

/** What the platform would ask for a lot, in thousandths of its currency, and why in markup. */
export interface Valuation {
  price: number
  evaluate_desc?: string
}
/** Why a lot was sent back. */
export interface RejectionReason {
  reason_meta: string
  reason_detail?: string
}

/** A lot in its seller's list. A message names one by its id alone. */
export interface OwnLot extends LotState, ListedLot {
  name_goods?: string
  url_pic?: string | null
  ltm_create?: number
  /** Of an unsold one: 0 as long as it can be put up again. */
  flag_edit?: number | string
  money_unit?: number
  /** The floor, or what it was sold for; thousandths. */
  price_simple?: number
  amount_simple?: number
  amount_quantifier?: string

  // Read once the card shows.
  result?: Valuation | RejectionReason[]
  id_order?: number | string
}

async function readValuation(lot: OwnLot) {
  const response = await askValuation(lot.id_goods_revision)
  if (response?.res !== 's' || !response.data) return response
  if (lot.money_unit === undefined) {
    const terms = await askTerms(lot.id_goods_revision)
    lot.money_unit = terms?.data?.money_unit // without it the price has no sign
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

/** Reads a lot's result into it. Of one that is known by its id alone it can be either. */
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
