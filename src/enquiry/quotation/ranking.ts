import { piecesPerUnit } from '../../trade/quotation/price_tiers'
import type { EnquiryLine, Quotation } from '../../trade/quotation/record'

/** Returns the line of the enquiry (one part number) for which a quotation was made. */
export const lineOf = (lines: EnquiryLine[], { id_enquiry_detail }: Quotation): EnquiryLine | undefined =>
  lines.find(({ id }) => id === id_enquiry_detail)

/** Returns whether a quotation offers exactly the batch (year of manufacture) that the buyer wants. */
const hasWantedBatch = (lines: EnquiryLine[], quotation: Quotation): boolean =>
  lineOf(lines, quotation)?.batch_no === quotation.batch_no

/** Returns the price of one piece, to compare quotations per piece with those per thousand pieces. */
const piecePrice = ({ price, qty_unit }: Quotation) => price / piecesPerUnit(qty_unit)

/**
 * Returns a sorted copy of a list. `Array.sort` can't be used, because it needs a consistent order, and `isBetter`
 * isn't one: a quotation without a price is neither better nor worse than any other.
 */
function insertionSort<T>(list: T[], isBetter: (one: T, other: T) => boolean): T[] {
  const placed: T[] = []
  for (const one of list) {
    const at = placed.findIndex((other) => isBetter(one, other))
    placed.splice(at < 0 ? placed.length : at, 0, one)
  }
  return placed
}

/**
 * Ranks quotations: first those for the main part number, then those for each replacement. For each part number,
 * quotations of the wanted batch come first, then the cheaper ones. A missing price (0) doesn't count as the lowest.
 */
export function rankQuotations<Q extends Quotation>(lines: EnquiryLine[], quotations: Q[]): Q[] {
  const isBetter = (one: Q, other: Q) => {
    const [matches, otherMatches] = [hasWantedBatch(lines, one), hasWantedBatch(lines, other)]
    return matches === otherMatches ? piecePrice(one) <= piecePrice(other) && one.price > 0 : matches
  }
  const answered = new Set([lines[0]?.id, ...quotations.map((one) => one.id_enquiry_detail)])
  return [...answered].flatMap((id) =>
    insertionSort(
      quotations.filter((one) => one.id_enquiry_detail === id),
      isBetter,
    ),
  )
}

export const SORT_OPTIONS = ['默认排序', '价格升序', '价格降序']

/**
 * Sorts quotations. `order` is an index into `SORT_OPTIONS`: 0 keeps the ranking, 1 cheapest first, 2 cheapest last.
 */
export function sortQuotations<Q extends Quotation>(ranked: Q[], order: number): Q[] {
  if (order === 1) return insertionSort(ranked, (one, other) => piecePrice(one) <= piecePrice(other))
  if (order === 2) return insertionSort(ranked, (one, other) => piecePrice(one) >= piecePrice(other))
  return ranked
}
