import { unitOf } from '../quotation/price_tiers'
import type { Quotation } from '../quotation/record'
import type { LoadedOrderLine } from './order_lines'

/**
 * Returns two texts: the delivery time of an order, and who pays for shipping if the order costs `fen`. The longest
 * delivery time and the highest free-shipping limit of all lines count. Lines whose quotation isn't loaded are ignored.
 */
export function deliveryTerms(details: LoadedOrderLine[], fen: number) {
  const known = details.map(({ order_details }) => order_details).filter((quotation) => !!quotation)
  if (!known.length) return { days: '-', freight: '-' }
  const days = Math.max(...known.map(({ day_delivery }) => Number(day_delivery)))
  const freepost = Math.max(...known.map(({ limit_freepost }) => Number(limit_freepost)))
  const freight = fen >= freepost * 100 ? '包邮' : '到付'
  return { days: days ? `${days}天` : '-', freight: Number.isNaN(freepost) ? '-' : freight }
}

/** Returns the unit of an ordered quantity, or " -" until the quotation, which defines the unit, is loaded. */
export const unitText = (quotation: Quotation | undefined): string => (quotation ? unitOf(quotation.qty_unit) : ' -')

/** Returns an ordered quantity with its unit: "3000个". */
export const quantityText = (quantity: number | string, quotation: Quotation | undefined): string =>
  `${quantity ?? '-'}${unitText(quotation)}`

/** Returns the batch of the goods with a final "+" ("or later"), unless the seller has already typed the "+". */
export const batchText = (quotation: Quotation | undefined): string =>
  String(quotation?.batch_no ?? '-').replace(/\d$/, '$&+')
