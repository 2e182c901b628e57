import { $counter, normalizeAmount } from '../../common/money'
import type { PriceTier } from '../../trade/listing/listing'
import { unitOf } from '../../trade/quotation/price_tiers'
import type { EnquiryLine, QuotationTier } from '../../trade/quotation/record'
import type { NewQuotation } from '../api'
import type { StockBinding } from '../stock/stock'

/** A step of a price ladder as it is typed: from, to, and the price in yuan. */
export interface TierDraft {
  count1: string
  count2: string
  price: string
}

/** What a store writes in answer to one line of an enquiry. */
export interface QuotationDraft extends Partial<StockBinding> {
  line: EnquiryLine
  /** It is shown, and will be sent. */
  doit: boolean
  batch_no: string
  /** In days. */
  day_delivery: string
  /** 2: by the thousand. */
  qty_unit: 1 | 2
  min_unit: string
  min_buy: string
  desc_goods: string
  price_list: TierDraft[]
  /** The step that is being typed. */
  price_data: TierDraft
}

export const newQuotationDraft = (line: EnquiryLine, desc_goods: string): QuotationDraft => ({
  line,
  doit: false,
  batch_no: line.batch_no,
  day_delivery: '',
  qty_unit: 1,
  min_unit: '1',
  min_buy: '1',
  desc_goods,
  price_list: [],
  price_data: { count1: '1', count2: '', price: '' },
})

export const POSITIVE_INTEGER = /^[1-9]\d*$/
const MAX_TIERS = 3
const priceOf = (yuan: string) => $counter.numPrecision(yuan, 10_000)

/** Begins a new step where the last one ends, or at the least quantity that is sold. */
function beginTier(draft: QuotationDraft): void {
  const last = draft.price_list.at(-1)
  const count1 = last ? String(Number(last.count2) + 1) : draft.min_buy || '1'
  draft.price_data = { count1, count2: '', price: '' }
}

/** Takes the typed step into the ladder. A text says what is wrong with it. */
export function addTier(draft: QuotationDraft): string {
  const { count1, count2 } = draft.price_data
  const price = normalizeAmount(draft.price_data.price)
  if (draft.price_list.length === MAX_TIERS) return '梯度价最多只能填入3条'
  if (!count1 || !count2 || !price) return '请将当前梯度价区间补充完整'
  if (!POSITIVE_INTEGER.test(count1) || !POSITIVE_INTEGER.test(count2)) return '梯度价数量需为正整数'
  if (Number(count2) < Number(count1)) return '梯度价数量区间设置有误'
  if (!(priceOf(price) > 0)) return '请输入正确的单价'
  draft.price_list.push({ count1, count2, price })
  beginTier(draft)
  return ''
}

/**
 * Fills the ladder from the prices of a listing, as far as they go: a step needs a price, and another one behind it that
 * tells where it ends.
 */
export function fillTiers(draft: QuotationDraft, tiers: PriceTier[]): void {
  const steps: TierDraft[] = []
  for (const [n, { quantity, price_cn }] of tiers.entries()) {
    const next = Number(tiers[n + 1]?.quantity ?? 0)
    if (!Number(price_cn) || next <= Number(quantity) || steps.length === MAX_TIERS) break
    const price = String($counter.numToFixed(price_cn))
    steps.push({ count1: String(quantity), count2: String(next - 1), price })
  }
  if (!steps.length) return
  // Listings count in pieces.
  Object.assign(draft, { qty_unit: 1, min_buy: steps[0]!.count1, price_list: steps })
  beginTier(draft)
}

/** Takes the last step away again. */
export function removeLastTier(draft: QuotationDraft): void {
  draft.price_list.pop()
  beginTier(draft)
}

/** After one of the two has been typed: they must fit each other, and the ladder. A text says what came of it. */
export function checkMinimums(draft: QuotationDraft, typed: 'min_unit' | 'min_buy'): string {
  const [unit, buy] = [Number(draft.min_unit), Number(draft.min_buy)]
  if (!unit || !buy) return ''
  if (buy % unit) {
    draft.min_unit = draft.min_buy = ''
    return '最小订单量需为最小包装的整数倍'
  }
  const [first] = draft.price_list
  if (typed === 'min_unit' || first?.count1 === draft.min_buy) return ''
  draft.price_data.count1 = draft.min_buy
  if (!first) return ''
  draft.price_list = []
  return '梯度价已重置，请重新填写'
}

/** The quotation as the servers want it. `common` holds for all that are sent together. */
export function toQuotation(
  draft: QuotationDraft,
  common: { hour_expired: string; limit_freepost: string },
): NewQuotation {
  const { line, id, id_goods, goods_data, batch_no, day_delivery, qty_unit, min_unit, min_buy, desc_goods } = draft
  const { id: id_enquiry_detail, code, brand, goods_package } = line
  const list = draft.price_list.map(({ count1, count2, price }): QuotationTier => ({
    min_qty: count1,
    max_qty: count2,
    price: priceOf(price),
  }))
  return {
    id,
    id_enquiry_detail,
    id_goods,
    goods_data,
    code,
    brand,
    goods_package,
    batch_no,
    desc_goods,
    day_delivery,
    day_delivery_t: `${day_delivery}天`,
    qty_unit,
    qty_unit_t: unitOf(qty_unit),
    min_unit,
    min_buy,
    list,
    stock: 0, // what can be ordered is the listing's
    ...common,
  }
}
