import { $counter } from '../../common/money'
import type { Trend } from './trend'

/** How often a part number was searched on a day, and by how many. */
export interface SearchCount {
  code: string
  ltm_date: number
  pv: number
  uv: number
}

/** What a part number cost on a day, in 1/10,000 yuan, and how many there were in the country. */
export interface PricePoint {
  code: string
  date_p: number
  price: number
  quantity: number
}

const HOUR = 3_600_000
const DAY = 24 * HOUR

/** 2026-03-9: the day has no leading zero. It is one of the marketplace's, wherever the phone is. */
export function dayOf(time: number | string | null | undefined): string {
  const date = new Date(Number(time) + 8 * HOUR)
  if (!time || isNaN(date.getTime())) return ''
  return `${date.toISOString().slice(0, 8)}${date.getUTCDate()}`
}

/** "最近7天 2026-03-3 ~2026-03-9": as many days as end with yesterday. */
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

/** A day without a price would stand as a fall to nothing: it is left out. */
export function priceTrend(points: PricePoint[]): Trend {
  const known = points.filter(({ price }) => Number(price) > 0)
  return {
    days: known.map(({ date_p }) => dayOf(date_p)),
    lines: [{ name: '价格', color: '#fa5400', values: known.map(({ price }) => $counter.numToFixed(price)) }],
  }
}

const MOST_COLUMNS = 24

/** As many columns as can be told apart; each is a day itself, and the last one is the latest. */
export function stockTrend(points: PricePoint[]): Trend {
  const step = Math.ceil(points.length / MOST_COLUMNS)
  const shown = points.filter((_, n) => (points.length - 1 - n) % step === 0)
  return {
    days: shown.map(({ date_p }) => dayOf(date_p)),
    lines: [{ name: '国内库存', color: '#c3cad5', values: shown.map(({ quantity }) => Number(quantity) || 0) }],
  }
}
