import { type Answer, listOf } from '../../shell/server'
import { askOrderOf, askReasons, askTerms, askValuation } from '../api'
import type { Listed } from '../lot/card_terms'
import { isDraft, isSentBack, type Standing } from '../lot/states'

/** What the platform would ask for a lot, in thousandths of its currency, and why in markup. */
export interface Valuation {
  price: number
  evaluate_desc?: string
}
/** Why a lot was sent back. */
export interface Reason {
  reason_meta: string
  reason_detail?: string
}

/** A lot in its seller's list. A message names one by its id alone. */
export interface Publication extends Standing, Listed {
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
  result?: Valuation | Reason[]
  id_order?: number | string
}

async function readValuation(lot: Publication) {
  const answer = await askValuation(lot.id_goods_revision)
  if (answer?.res !== 's' || !answer.data) return answer
  if (lot.money_unit === undefined) {
    const terms = await askTerms(lot.id_goods_revision)
    lot.money_unit = terms?.data?.money_unit // without it the price has no sign
  }
  lot.result = answer.data
  return answer
}
async function readReasons(lot: Publication) {
  const answer = await askReasons(lot.id_goods_revision)
  const reasons = listOf(answer?.data)
  if (reasons.length) lot.result = reasons
  return answer
}

/** Reads a lot's result into it. Of one that is known by its id alone it can be either. */
export async function readResult(lot: Publication): Promise<Answer<Publication['result'] | null> | undefined> {
  const answers = await Promise.all([
    ...(isSentBack(lot.state_goods) ? [] : [readValuation(lot)]),
    ...(isDraft(lot.state_goods) ? [] : [readReasons(lot)]),
  ])
  const wrong = answers.find((answer) => answer?.res !== 's')
  return lot.result || !answers.includes(wrong) ? { res: 's', data: lot.result ?? null } : (wrong as Answer<null>)
}

export async function readOrder(lot: Publication): Promise<Answer | undefined> {
  const answer = await askOrderOf(lot.id_goods_revision)
  if (answer?.res === 's' && answer.data) lot.id_order = answer.data.id_order
  return answer
}
