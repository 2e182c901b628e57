import { unitOf } from '../quotation/price_tiers'
import type { Quotation } from '../quotation/record'
import type { LoadedOrderLine } from './order_lines'

/**
 * When an order is delivered, and who pays for its freight: the longest time and the highest threshold of its lines. A
 * line whose quotation is not known says nothing about either.
 */
export function deliveryTerms(details: LoadedOrderLine[], fen: number) {
  const known = details.map(({ order_details }) => order_details).filter((quotation) => !!quotation)
  if (!known.length) return { days: '-', freight: '-' }
  const days = Math.max(...known.map(({ day_delivery }) => Number(day_delivery)))
  const freepost = Math.max(...known.map(({ limit_freepost }) => Number(limit_freepost)))
  const freight = fen >= freepost * 100 ? '包邮' : '到付'
  return { days: days ? `${days}天` : '-', freight: Number.isNaN(freepost) ? '-' : freight }
}

/** The unit behind a quantity. As long as its quotation is not known, nobody knows whether it counts in thousands. */
export const unitText = (quotation: Quotation | undefined): string => (quotation ? unitOf(quotation.qty_unit) : ' -')

/** How much was ordered: "3000个". */
export const quantityText = (quantity: number | string, quotation: Quotation | undefined): string =>
  `${quantity ?? '-'}${unitText(quotation)}`

/** From when on the goods were made. Sellers often write the "+" themselves. */
export const batchText = (quotation: Quotation | undefined): string =>
  String(quotation?.batch_no ?? '-').replace(/\d$/, '$&+')
