import { $counter, normalizeAmount } from '../../common/money'
import type { PriceTier } from '../../trade/listing/listing'

export const MOST_TIERS = 3

/** Texts in the input fields for a new price tier. */
export interface NewTier {
  quantity: string
  price_cn: string
  price_hk: string
}

const PLACES = [
  { name: 'price_cn', place: '大陆' },
  { name: 'price_hk', place: '香港' },
] as const

/** Converts a typed price to 1/10,000 yuan or dollars. Negative prices become 0, which means no price. */
const priceOf = (typed: string): number =>
  Math.max(0, $counter.numPrecision($counter.numToFixed(normalizeAmount(typed), 1, 4), 10_000))

export const tierOf = ({ quantity, price_cn, price_hk }: NewTier): PriceTier => ({
  quantity: Number(quantity),
  price_cn: priceOf(price_cn),
  price_hk: priceOf(price_hk),
})

export interface TierFault {
  field: keyof NewTier
  words: string
  /**
   * Set if the price field must be emptied. Either all tiers or none must have a price for the mainland; the same rule
   * applies to Hong Kong.
   */
  clearsField?: true
}

/**
 * Returns why a new price tier can't be added below `tiers`, or undefined if it can. Each tier needs a larger quantity
 * and lower prices than the tier above, and prices for the same places of delivery.
 */
export function tierError(tiers: PriceTier[], typed: NewTier): TierFault | undefined {
  const last = tiers.at(-1)
  const tier = tierOf(typed)
  for (const { name } of PLACES)
    if (Number.isNaN(Number(normalizeAmount(typed[name])))) return { field: name, words: '请输入正确的单价' }
  if (last) {
    if (typed.quantity && tier.quantity <= last.quantity)
      return { field: 'quantity', words: `输入的数量不能少于${last.quantity}` }
    for (const { name, place } of PLACES) {
      if (last[name] > 0 === tier[name] > 0) continue
      const words = `您上一条${last[name] > 0 ? '输入了' : '未输入'}${place}价格，请保持一致`
      return { field: name, words, clearsField: true }
    }
    for (const { name } of PLACES) {
      if (tier[name] && tier[name] >= last[name])
        return { field: name, words: `输入的单价必须小于${$counter.numToFixed(last[name])}` }
    }
  }
  if (!typed.quantity) return { field: 'quantity', words: '请填写购买量' }
  if (!(tier.quantity > 0)) return { field: 'quantity', words: '购买量必须大于0' }
}

/** Removes everything but digits from a typed number: "12.5" becomes "125". Returns null if the text has no digits. */
export function wholeNumber(text: string | null): string | null {
  if (!text || /^\d*[1-9]\d*$/.test(text)) return text
  const digits = text.replace(/\D/g, '')
  return digits ? String(Number(digits)) : null
}
