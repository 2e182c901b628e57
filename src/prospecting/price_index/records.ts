import { s_time } from '../../common/time'

/** What one supplier asked for a part number. */
export interface PriceRecord {
  id: number | string
  code: string
  /** In 1/10,000 yuan. */
  price: number
  brand: string
  packag?: string
  batch_no?: string
  name_cp: string
  date_p: number
  /** Told of a single record only. */
  mobile?: string
  tel?: string
}

/** "ST | LQFP-48 | 2438+" */
export const partText = ({ brand, packag, batch_no }: PriceRecord): string =>
  [brand, packag, batch_no].filter(Boolean).join(' | ')

const DAY = 86_400_000
/** Times before it stand for none. */
const FIRST = 1_262_306_692_000

/** How old an offer is: in words within a week, then by its day. */
export function offerAge(date_p: number | string | null | undefined, now = s_time()): string {
  const time = Number(date_p)
  if (!(time > FIRST)) return ''
  const age = now - time
  if (age < DAY) return '今天'
  if (age < 2 * DAY) return '2天内'
  if (age < 7 * DAY) return '7天内'
  const date = new Date(time)
  return `${date.getFullYear()}-${date.getMonth() + 1}-${date.getDate()}`
}
