import type { Listing } from '../listing/listing'
import type { NumberOrText, Quotation, QuotationTier } from './record'

/** Returns the price tier that includes a quantity: the last one if several do, undefined if none does. */
export const tierFor = (tiers: QuotationTier[], quantity: number): QuotationTier | undefined =>
  tiers.findLast(({ min_qty, max_qty }) => Number(min_qty) <= quantity && quantity <= Number(max_qty))

/** Like `tierFor`, but also returns undefined if the quantity isn't a multiple of the package size (`min_unit`). */
export const wholePackageTier = ({ list, min_unit }: Pick<Quotation, 'list' | 'min_unit'>, quantity: number) =>
  quantity % Number(min_unit) ? undefined : tierFor(list, quantity)

/** Returns the unit of a quotation's quantities: pieces, or thousands of pieces. */
export const unitOf = (qty_unit: NumberOrText | undefined): '个' | '千个' => (Number(qty_unit) === 2 ? '千个' : '个')

/** Returns how many pieces one unit of a quotation stands for. */
export const piecesPerUnit = (qty_unit: NumberOrText | undefined): number => (Number(qty_unit) === 2 ? 1_000 : 1)

/** Returns how much of a listing's stock can still be ordered, in the quotation's unit. */
export const orderableStock = (
  { stock, stock_withhold }: Pick<Listing, 'stock' | 'stock_withhold'>,
  qty_unit: NumberOrText,
): number => Math.floor((stock - stock_withhold) / piecesPerUnit(qty_unit))

/**
 * Returns a stock as text. Stock is always in pieces, so the unit "个" (pieces) is added if the quotation's other
 * quantities are in thousands.
 */
export const stockText = (stock: NumberOrText | undefined, qty_unit: NumberOrText | undefined): string =>
  `${stock ?? '-'}${stock && unitOf(qty_unit) === '千个' ? '个' : ''}`
