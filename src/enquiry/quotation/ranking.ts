import { piecesPerUnit } from '../../trade/quotation/price_tiers'
import type { EnquiryLine, Quotation } from '../../trade/quotation/record'

/** The line that a quotation answers. */
export const lineOf = (lines: EnquiryLine[], { id_enquiry_detail }: Quotation): EnquiryLine | undefined =>
  lines.find(({ id }) => id === id_enquiry_detail)

/** Whether the store offers the very batch that was asked for. */
const sameBatch = (lines: EnquiryLine[], quotation: Quotation): boolean =>
  lineOf(lines, quotation)?.batch_no === quotation.batch_no

/** The price of one piece, also of what is sold by the thousand: so that prices can be compared. */
const each = ({ price, qty_unit }: Quotation) => price / piecesPerUnit(qty_unit)

/** Puts one after another into a new list: before the first that it outdoes, else at the end. */
function place<T>(list: T[], outdoes: (one: T, other: T) => boolean): T[] {
  const placed: T[] = []
  for (const one of list) {
    const at = placed.findIndex((other) => outdoes(one, other))
    placed.splice(at < 0 ? placed.length : at, 0, one)
  }
  return placed
}

/**
 * The answers to the main part number first, then those to each other one. Among them the same batch comes first, then
 * the lower price; no price at all outdoes nobody.
 */
export function rankQuotations<Q extends Quotation>(lines: EnquiryLine[], quotations: Q[]): Q[] {
  const outdoes = (one: Q, other: Q) => {
    const [same, too] = [sameBatch(lines, one), sameBatch(lines, other)]
    return same === too ? each(one) <= each(other) && one.price > 0 : same
  }
  const answered = new Set([lines[0]?.id, ...quotations.map((one) => one.id_enquiry_detail)])
  return [...answered].flatMap((id) =>
    place(
      quotations.filter((one) => one.id_enquiry_detail === id),
      outdoes,
    ),
  )
}

export const SORT_OPTIONS = ['默认排序', '价格升序', '价格降序']

/** A ranked list in one of the orders above. */
export function sortQuotations<Q extends Quotation>(ranked: Q[], order: number): Q[] {
  if (order === 1) return place(ranked, (one, other) => each(one) <= each(other))
  if (order === 2) return place(ranked, (one, other) => each(one) >= each(other))
  return ranked
}
