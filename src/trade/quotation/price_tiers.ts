import type { Listing } from '../listing/listing'
import type { NumberOrText, Quotation, QuotationTier } from './record'

/** The tier that holds a quantity; where two meet in one, the later. A ladder has no gaps, but a beginning and an end. */
export const tierFor = (tiers: QuotationTier[], quantity: number): QuotationTier | undefined =>
  tiers.findLast(({ min_qty, max_qty }) => Number(min_qty) <= quantity && quantity <= Number(max_qty))

/** The tier at which a quantity can be ordered: it must also fill whole packages. */
export const orderableTier = ({ list, min_unit }: Pick<Quotation, 'list' | 'min_unit'>, quantity: number) =>
  quantity % Number(min_unit) ? undefined : tierFor(list, quantity)

/** The unit in which a quotation counts. */
export const unitOf = (qty_unit: NumberOrText | undefined): '个' | '千个' => (Number(qty_unit) === 2 ? '千个' : '个')

/** How many pieces one of it is. */
export const piecesPerUnit = (qty_unit: NumberOrText | undefined): number => (Number(qty_unit) === 2 ? 1_000 : 1)

/** How much of a stock can still be ordered, in the quotation's own unit. */
export const orderableStock = (
  { stock, stock_withhold }: Pick<Listing, 'stock' | 'stock_withhold'>,
  qty_unit: NumberOrText,
): number => Math.floor((stock - stock_withhold) / piecesPerUnit(qty_unit))

/** A stock counts in pieces, and says so where the rest counts in thousands. */
export const stockText = (stock: NumberOrText | undefined, qty_unit: NumberOrText | undefined): string =>
  `${stock ?? '-'}${stock && unitOf(qty_unit) === '千个' ? '个' : ''}`
