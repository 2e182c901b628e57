import { parseConfig } from '../../shell/remote_config'
import { listOf } from '../../shell/server'
import type { PriceTier } from '../../trade/listing/listing'
import type { Store } from '../../trade/store/store'

/** A listing that the marketplace puts first, and the company that offers it. */
export interface DesignatedGoods {
  id: string
  id_company: string
}

export interface RecommendedStore {
  /** Its company's id. */
  id: number | string
  name: string
  desc_shop: string
  /** Recommended until then. */
  day: string
  url_pic?: string
  total_num?: number
  shopInfo?: Store
}

const after = (day: string, now: number) => new Date(day).getTime() > now

/** A list written by hand, with quotes of both kinds: each field is taken from between its marks, as it stands there. */
export function readDesignated(text: string, now: number): DesignatedGoods[] {
  const [, list = ''] = /\[([^\]]*)\]/.exec(text) ?? []
  return [...list.matchAll(/\{([^}]*)\}/g)]
    .map(([, entry]) => ({
      id: between(entry!, '"id": "', '",'),
      id_company: between(entry!, `'id_company': '`, `',`),
      day: between(entry!, '"day": "', '",'),
    }))
    .filter(({ day }) => after(day, now))
}

function between(text: string, open: string, close: string): string {
  const from = text.indexOf(open) + open.length
  const to = text.indexOf(close, from)
  return from < open.length || to < 0 ? '' : text.slice(from, to)
}

const WEBSITE_ONLY = 12
const FEW = 15

/** The stores still recommended, the longest first, and when they are few the latest of the others. */
export function readRecommended(text: string, now: number): RecommendedStore[] {
  return listOf(parseConfig<RecommendedStore[]>(text))
    .slice(WEBSITE_ONLY)
    .sort((a, b) => (new Date(b.day).getTime() || 0) - (new Date(a.day).getTime() || 0))
    .filter(({ day }, n) => n < FEW || after(day, now))
}

const draw = (below: number) => Math.floor(Math.random() * below)
const inThrees = <T>(list: T[]): T[][] =>
  Array.from({ length: Math.ceil(list.length / 3) }, (_, n) => list.slice(n * 3, n * 3 + 3))

/** Three to a page. A last page that falls short borrows from those before it. */
export function toPages<T>(stores: T[]): T[][] {
  const pages = inThrees(stores)
  const last = pages.at(-1) ?? []
  const earlier = stores.slice(0, -last.length)
  while (last.length < 3 && earlier.length) last.push(...earlier.splice(draw(earlier.length), 1))
  return pages
}

/** Another order. The list itself grows until it fills its pages, and stays so. */
export function shuffle<T>(stores: T[]): T[][] {
  while (stores.length % 3) stores.push(stores[draw(stores.length)]!)
  for (let n = stores.length - 1; n > 0; n--) {
    const other = draw(n + 1)
    ;[stores[n], stores[other]] = [stores[other]!, stores[n]!]
  }
  return inThrees(stores)
}

/** The lowest price of a ladder in yuan and in dollars, in 1/10,000; what has none stays unset. */
export function lowestPrices(tiers: PriceTier[]): { price_cn_min?: number; price_hk_min?: number } {
  const lowest = (field: 'price_cn' | 'price_hk') => {
    const prices = tiers.map((tier) => Number(tier[field])).filter((price) => price > 0)
    return prices.length ? Math.min(...prices) : undefined
  }
  return { price_cn_min: lowest('price_cn'), price_hk_min: lowest('price_hk') }
}
