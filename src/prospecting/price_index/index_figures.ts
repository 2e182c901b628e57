import { $counter } from '../../common/money'
import type { Trend } from './trend'

/** Searches for a part number on one day: `pv` is the number of searches, `uv` the number of people who searched. */
export interface SearchCount {
  code: string
  ltm_date: number
  pv: number
  uv: number
}

/** Price of a part number on one day, in 1/10,000 yuan, and the stock in the whole country. */
export interface PricePoint {
  code: string
  date_p: number
  price: number
  quantity: number
}

const HOUR = 3_600_000
const DAY = 24 * HOUR

/** Formats a date as 2026-03-9, with no leading zero in the day. Always uses the time zone of China (UTC+8). */
export function dayOf(time: number | string | null | undefined): string {
  const date = new Date(Number(time) + 8 * HOUR)
  if (!time || isNaN(date.getTime())) return ''
  return `${date.toISOString().slice(0, 8)}${date.getUTCDate()}`
}

/** Returns the text for a period of `days` days that ended yesterday: "最近7天 2026-03-3 ~2026-03-9". */
export const periodOf = (days: number, now: number): string =>
  `最近${days}天 ${dayOf(now - days * DAY)} ~${dayOf(now - DAY)}`

export const sumOf = (counts: SearchCount[], what: 'pv' | 'uv'): number =>
  counts.reduce((sum, count) => sum + (Number(count[what]) || 0), 0)

export const searchTrend = (counts: SearchCount[]): Trend => ({
  days: counts.map(({ ltm_date }) => dayOf(ltm_date)),
  lines: [
    { name: '搜索次数', color: '#1d2129', values: counts.map(({ pv }) => Number(pv) || 0) },
    { name: '搜索人次', color: '#8d94a0', values: counts.map(({ uv }) => Number(uv) || 0) },
  ],
})

/** Returns the line of the price chart. Leaves out days without a price, where the line would drop to zero. */
export function priceTrend(points: PricePoint[]): Trend {
  const known = points.filter(({ price }) => Number(price) > 0)
  return {
    days: known.map(({ date_p }) => dayOf(date_p)),
    lines: [{ name: '价格', color: '#fa5400', values: known.map(({ price }) => $counter.numToFixed(price)) }],
  }
}

const MAX_COLUMNS = 24

/**
 * Returns the data of the stock chart. It has at most 24 columns, because more would be too narrow: in a longer period,
 * only every second, third … day is shown. The latest day is always shown.
 */
export function stockTrend(points: PricePoint[]): Trend {
  const step = Math.ceil(points.length / MAX_COLUMNS)
  const shown = points.filter((_, n) => (points.length - 1 - n) % step === 0)
  return {
    days: shown.map(({ date_p }) => dayOf(date_p)),
    lines: [{ name: '国内库存', color: '#c3cad5', values: shown.map(({ quantity }) => Number(quantity) || 0) }],
  }
}
