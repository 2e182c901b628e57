import { s_time } from '../../common/time'

/** The price that a supplier asks for a part number. */
export interface PriceRecord {
  id: number | string
  code: string
  /** The price in 1/10,000 yuan. */
  price: number
  brand: string
  packag?: string
  batch_no?: string
  name_cp: string
  date_p: number
  /** Phone numbers of the supplier. Search results lack them; only `askPriceRecord` loads them. */
  mobile?: string
  tel?: string
}

/** Returns the brand, package and batch of a part as one text: "ST | LQFP-48 | 2438+". */
export const partText = ({ brand, packag, batch_no }: PriceRecord): string =>
  [brand, packag, batch_no].filter(Boolean).join(' | ')

const DAY = 86_400_000
/** If the date of a price is unknown, the server sends a timestamp up to this one, which is in January 2010. */
const UNKNOWN_UNTIL = 1_262_306_692_000

/** Returns the age of a price: "今天", "2天内", "7天内" or, if it is older, the date. Empty if the date is unknown. */
export function offerAge(date_p: number | string | null | undefined, now = s_time()): string {
  const time = Number(date_p)
  if (!(time > UNKNOWN_UNTIL)) return ''
  const age = now - time
  if (age < DAY) return '今天'
  if (age < 2 * DAY) return '2天内'
  if (age < 7 * DAY) return '7天内'
  const date = new Date(time)
  return `${date.getFullYear()}-${date.getMonth() + 1}-${date.getDate()}`
}
