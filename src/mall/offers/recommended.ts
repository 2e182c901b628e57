import { parseConfig } from '../../shell/remote_config'
import { listOf } from '../../shell/server'
import type { PriceTier } from '../../trade/listing/listing'
import type { Store } from '../../trade/store/store'

/** A listing that the marketplace chose to show first in the mall, and the company that offers it. */
export interface DesignatedGoods {
  id: string
  id_company: string
}

export interface RecommendedStore {
  /** Company id. */
  id: number | string
  name: string
  desc_shop: string
  /** Day on which the recommendation ends, such as "2026-07-01". */
  day: string
  url_pic?: string
  total_num?: number
  shopInfo?: Store
}

const isAfter = (day: string, now: number) => new Date(day).getTime() > now

/**
 * Parses the hand-written file of the listings that the mall shows first, and leaves out expired ones. The file mixes
 * single and double quotes, so it isn't valid JSON. Each field is found by searching for its name and quotes.
 */
export function readDesignated(text: string, now: number): DesignatedGoods[] {
  const [, list = ''] = /\[([^\]]*)\]/.exec(text) ?? []
  return [...list.matchAll(/\{([^}]*)\}/g)]
    .map(([, entry]) => ({
      id: between(entry!, '"id": "', '",'),
      id_company: between(entry!, `'id_company': '`, `',`),
      day: between(entry!, '"day": "', '",'),
    }))
    .filter(({ day }) => isAfter(day, now))
}

function between(text: string, open: string, close: string): string {
  const from = text.indexOf(open) + open.length
  const to = text.indexOf(close, from)
  return from < open.length || to < 0 ? '' : text.slice(from, to)
}

/** Number of stores at the beginning of the file that only the website shows. The app skips them. */
const WEBSITE_ONLY = 12
const MIN_STORES = 15

/**
 * Parses the file of recommended stores, the latest `day` first. If fewer than `MIN_STORES` are still recommended, the
 * most recent expired ones are added.
 */
export function readRecommended(text: string, now: number): RecommendedStore[] {
  return listOf(parseConfig<RecommendedStore[]>(text))
    .slice(WEBSITE_ONLY)
    .sort((a, b) => (new Date(b.day).getTime() || 0) - (new Date(a.day).getTime() || 0))
    .filter(({ day }, n) => n < MIN_STORES || isAfter(day, now))
}

const randomIndex = (below: number) => Math.floor(Math.random() * below)
const inThrees = <T>(list: T[]): T[][] =>
  Array.from({ length: Math.ceil(list.length / 3) }, (_, n) => list.slice(n * 3, n * 3 + 3))

/**
 * Splits stores into pages of three. If the last page isn't full, random stores of the other pages are repeated there.
 */
export function toPages<T>(stores: T[]): T[][] {
  const pages = inThrees(stores)
  const last = pages.at(-1) ?? []
  const earlier = stores.slice(0, -last.length)
  while (last.length < 3 && earlier.length) last.push(...earlier.splice(randomIndex(earlier.length), 1))
  return pages
}

/**
 * Shuffles the array `stores` itself, and returns it in pages of three. If the last page would be incomplete,
 * duplicates of random stores are added to `stores` first, and stay there.
 */
export function shuffle<T>(stores: T[]): T[][] {
  while (stores.length % 3) stores.push(stores[randomIndex(stores.length)]!)
  for (let n = stores.length - 1; n > 0; n--) {
    const other = randomIndex(n + 1)
    ;[stores[n], stores[other]] = [stores[other]!, stores[n]!]
  }
  return inThrees(stores)
}

/**
 * Returns the lowest price for the mainland, in 1/10,000 yuan, and for Hong Kong, in 1/10,000 dollars. Each is
 * undefined if there is no such price.
 */
export function lowestPrices(tiers: PriceTier[]): { price_cn_min?: number; price_hk_min?: number } {
  const lowest = (field: 'price_cn' | 'price_hk') => {
    const prices = tiers.map((tier) => Number(tier[field])).filter((price) => price > 0)
    return prices.length ? Math.min(...prices) : undefined
  }
  return { price_cn_min: lowest('price_cn'), price_hk_min: lowest('price_hk') }
}
