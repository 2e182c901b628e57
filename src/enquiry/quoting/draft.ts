import { $counter, normalizeAmount } from '../../common/money'
import type { PriceTier } from '../../trade/listing/listing'
import { unitOf } from '../../trade/quotation/price_tiers'
import type { EnquiryLine, QuotationTier } from '../../trade/quotation/record'
import type { NewQuotation } from '../api'
import type { StockBinding } from '../stock/stock'

/** A price tier as the store typed it: from `count1` to `count2` units, at a unit price in yuan. */
export interface TierDraft {
  count1: string
  count2: string
  price: string
  /** True if the tier was copied from the chosen listing, not typed. */
  copied?: true
}

/** A quotation for one part number of an enquiry, as the store fills it in. */
export interface QuotationDraft extends Partial<StockBinding> {
  line: EnquiryLine
  /** True if the form shows this quotation and will send it. */
  doit: boolean
  batch_no: string
  /** Delivery time in days. */
  day_delivery: string
  /** 1: quantities are in pieces. 2: in thousands of pieces. */
  qty_unit: 1 | 2
  min_unit: string
  min_buy: string
  desc_goods: string
  price_list: TierDraft[]
  /** The price tier that is being typed. It isn't part of `price_list` yet. */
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

/**
 * Prepares `price_data` for typing the next price tier. The first tier begins at the minimum order, each further one
 * right after the previous tier.
 */
function beginTier(draft: QuotationDraft): void {
  const last = draft.price_list.at(-1)
  const count1 = last ? String(Number(last.count2) + 1) : draft.min_buy || '1'
  draft.price_data = { count1, count2: '', price: '' }
}

/** Adds the typed price tier to `price_list`. Returns an error message, or an empty text if the tier was added. */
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
 * Copies a listing's price tiers into the draft, up to the first tier without a price. The last tier is never copied:
 * in a listing, a tier ends where the next one begins, so the end of the last tier is unknown.
 */
export function fillTiers(draft: QuotationDraft, tiers: PriceTier[]): void {
  const copied: TierDraft[] = []
  for (const [n, { quantity, price_cn }] of tiers.entries()) {
    const next = Number(tiers[n + 1]?.quantity ?? 0)
    if (!Number(price_cn) || next <= Number(quantity) || copied.length === MAX_TIERS) break
    const price = String($counter.numToFixed(price_cn))
    copied.push({ count1: String(quantity), count2: String(next - 1), price, copied: true })
  }
  if (!copied.length) return
  // Quantities of listings are always in pieces, so the quotation's unit changes to pieces, too.
  Object.assign(draft, { qty_unit: 1, min_buy: copied[0]!.count1, price_list: copied })
  beginTier(draft)
}

/**
 * Removes the price tiers and the minimum order if they were copied from a listing. Call this when another listing
 * replaces it: `fillTiers` changes nothing if that one has no prices to copy.
 */
export function removeCopiedTiers(draft: QuotationDraft): void {
  if (!draft.price_list.some(({ copied }) => copied)) return
  Object.assign(draft, { min_buy: draft.min_unit || '1', price_list: [] })
  beginTier(draft)
}

export function removeLastTier(draft: QuotationDraft): void {
  draft.price_list.pop()
  beginTier(draft)
}

/**
 * Checks the package size (`min_unit`) and the minimum order (`min_buy`) after the user has typed one of them. Clears
 * both if the minimum order isn't a multiple of the package size. Clears the price tiers if the first one doesn't begin
 * at a newly typed minimum order. Returns a message about what was cleared, or an empty text.
 */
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

/** Converts a draft into the quotation to send. `common` contains the terms that all quotations of the form share. */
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
    stock: 0, // always 0, because the listing's stock limits how much can be ordered
    ...common,
  }
}
