import type { Context, Hono } from 'hono'
import type { PricePoint, SearchCount } from '../../src/prospecting/price_index/index_figures'
import type { PriceRecord } from '../../src/prospecting/price_index/records'
import { stockOf } from '../assistant/parts'
import { searches } from '../mall/mall'
import { market, roundPrice, seededRandom } from '../world/market'
import { DAY } from '../world/orders'
import { ok, type Person, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'
import { mayLookUpPrice } from './plans'

const YEARS = 730
/** Number of price look-ups after which the user must solve a captcha. */
const FREE_SEARCHES = 20

/** Other names of a brand in the price index, keyed by its name on the marketplace. */
const ALSO: Record<string, string[]> = {
  ST: ['意法半导体', 'STM'],
  TI: ['德州仪器', 'BB'],
  NXP: ['恩智浦'],
  Microchip: ['ATMEL'],
  onsemi: ['安森美', 'Fairchild'],
  ADI: ['Maxim'],
}
/** Suppliers in the price index that have no store on the marketplace. */
const OUTSIDE = [
  '深圳市福田区溯光电子经营部',
  '香港栖云电子有限公司',
  '苏州阔野半导体有限公司',
  '广州市予禾电子科技有限公司',
]

interface Indexed {
  code: string
  brand: string
  pack: string
  /** Unit price in 1/10,000 yuan. */
  price: number
  seed: number
}

/**
 * Routes for the price index: prices, stock and search counts of part numbers for each of the last 730 days. They are
 * calculated, not stored.
 */
export function priceIndexRoutes(app: Hono, world: World): void {
  const parts = (): Indexed[] => world.data(indexed)
  const findPart = (code: unknown) => parts().find((part) => part.code === plain(code))
  const plain = (text: unknown) =>
    String(text ?? '')
      .trim()
      .toUpperCase()
  /** Returns noon in China (UTC+8) of the day that is `days` days ago. */
  const dayBack = (days: number) => Math.floor((world.now() + 8 * 3_600_000) / DAY - days) * DAY + 4 * 3_600_000

  app.get('/icpq/brands', (c) =>
    withSignedIn(c, world, () => {
      const part = findPart(c.req.query('code'))
      return ok(c, part ? brandsOf(part) : [])
    }),
  )

  app.get('/icpq/amount/query/list', (c) =>
    withSignedIn(c, world, () => {
      const part = findPart(c.req.query('code'))
      const days = Math.min(Number(c.req.query('days')) || 7, YEARS)
      if (!part) return ok(c, [])
      return ok(
        c,
        Array.from({ length: days }, (_, n): SearchCount => searchesOn(part, dayBack(days - n))),
      )
    }),
  )

  app.post('/icpq/search/price/ic', async (c) => {
    const { code, brand, validCode } = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      const refusal = captcha(c, person, validCode)
      if (refusal) return refusal
      const part = findPart(code)
      if (!part) return ok(c, { prices: [] })
      if (!mayLookUpPrice(world, person, part.code))
        return refuseWith(c, '今日免费查价次数已用完，购买查价套餐后不限查询次数')
      const place = Math.max(0, brandsOf(part).indexOf(String(brand)))
      // Stores on the marketplace use only a brand's first name, so their stock counts only under this name.
      const marketStock = place ? 0 : stockOf(world.data(market).goods, part.code)
      const points = Array.from({ length: YEARS }, (_, n) => priceOn(part, place, dayBack(YEARS - 1 - n)))
      return ok(c, { prices: points.map((point) => ({ ...point, quantity: point.quantity + marketStock })) })
    })
  })

  function captcha(c: Context, { user }: Person, validCode: unknown): Response | undefined {
    const known = world.data(searches)
    const mine = known.get(String(user.id)) ?? { count: 0, captcha: '' }
    known.set(String(user.id), mine)
    if (mine.count >= FREE_SEARCHES) {
      if (!validCode) return refuseWith(c, 'NEEDVALID')
      if (validCode !== mine.captcha) return refuseWith(c, 'ERRORVALID')
      mine.count = 0
    }
    mine.count++
  }

  app.post('/icpq/search', async (c) => {
    const { code, currentPage = 1, pageSize = 10 } = await requestFieldsOf(c)
    const found = parts().filter((part) => part.code.includes(plain(code)))
    const from = (Number(currentPage) - 1) * Number(pageSize)
    const list = found
      .sort((a, b) => Number(b.code === plain(code)) - Number(a.code === plain(code)))
      .slice(from, from + Number(pageSize))
      .map((part) => offersOf(part))
    return ok(c, { list, currentPage: Number(currentPage), totalPage: Math.ceil(found.length / Number(pageSize)) })
  })

  // Returns the median price of a part, in 1/1,000 yuan. The request body is the part number as plain text.
  app.post('/icpq/middle/price', async (c) => {
    const part = findPart(await c.req.text())
    if (!part) return ok(c, 0)
    const prices = offersOf(part)
      .map(({ price }) => price)
      .sort((a, b) => a - b)
    return ok(c, Math.round(prices[Math.floor(prices.length / 2)]! / 10))
  })

  app.get('/icpq/getbyid', (c) => {
    const id = Number(c.req.query('id'))
    const part = parts().find((_, n) => n === Math.floor(id / 100) - 1)
    const record = part && offersOf(part).find((one) => one.id === id)
    return record ? ok(c, record) : refuseWith(c, '该报价已失效')
  })

  /** Returns the latest offers for a part, from the stores that sell it and from suppliers outside the marketplace. */
  function offersOf(part: Indexed): PriceRecord[] {
    const { goods, stores } = world.data(market)
    const roll = seededRandom(part.seed)
    const sellers = goods.filter((one) => one.code_goods === part.code && one.state_goods === 4).slice(0, 1 + roll(6))
    const first = (parts().indexOf(part) + 1) * 100
    const inside = sellers.map(({ id_company, batch_no }) => {
      const { name, tel } = stores.get(id_company)!
      const [landline, mobile] = tel.split(',')
      return { name_cp: name, batch_no, tel: landline, mobile }
    })
    const outside = OUTSIDE.slice(0, sellers.length ? roll(3) : 1 + roll(2)).map((name_cp, n) => ({
      name_cp,
      batch_no: n ? '' : `2${1 + roll(4)}${String(10 + roll(42))}+`,
      ...(n ? { tel: `0755-8300${1_000 + roll(9_000)}` } : { mobile: `1380000${1_000 + roll(9_000)}` }),
    }))
    return [...inside, ...outside].map((supplier, n) => {
      const days = n < 2 ? n : n * (1 + roll(5))
      return {
        id: first + n,
        code: part.code,
        brand: part.brand,
        packag: part.pack,
        ...supplier,
        price: roundPrice(priceOn(part, 0, dayBack(days)).price * (0.97 + roll(9) / 100)),
        date_p: world.now() - days * DAY - (1 + roll(6)) * 600_000,
      }
    })
  }
}

function indexed(world: World): Indexed[] {
  return world
    .data(market)
    .parts.map(({ no, code, brand, pack, price }) => ({ code, brand, pack, price, seed: no + 1 }))
}

const brandsOf = ({ brand }: Indexed): string[] => [brand, ...(ALSO[brand] ?? [])]

/** Returns a random value between -1 and 1 that changes slowly over weeks and slightly from day to day. */
function drift(seed: number, day: number): number {
  const at = (scale: number, n: number) => seededRandom(seed * 7_001 + scale * 101 + n)(2_001) / 1_000 - 1
  return [190, 47, 11, 2].reduce((sum, scale, octave) => {
    const [n, part] = [Math.floor(day / scale), (day % scale) / scale]
    return sum + (at(scale, n) * (1 - part) + at(scale, n + 1) * part) * [0.55, 0.28, 0.12, 0.05][octave]!
  }, 0)
}

/**
 * Returns the price and stock of a part on one day. `place`: position of the requested brand name in `brandsOf`. The
 * first name has the highest price and stock.
 */
function priceOn({ code, price, seed }: Indexed, place: number, date_p: number): PricePoint {
  const day = Math.round(date_p / DAY)
  const usual = 4e9 / (price + 20_000) / (place * 3 + 1)
  return {
    code,
    date_p,
    price: roundPrice(price * (1 - place * 0.04) * (1 + 0.4 * drift(seed, day))),
    quantity: Math.round((usual * (1 + 0.8 * drift(seed + 500 + place, day))) / 100) * 100,
  }
}

/** Returns how often a part was searched on a day. Weekends have less than half as many searches. */
function searchesOn({ code, seed }: Indexed, ltm_date: number): SearchCount {
  const roll = seededRandom(seed * 7_919 + Math.round(ltm_date / DAY))
  const weekend = [0, 6].includes(new Date(ltm_date).getUTCDay())
  const pv = Math.round((60 + ((seed * 37) % 140) + roll(50)) * (weekend ? 0.45 : 1))
  return { code, ltm_date, pv, uv: Math.round(pv * (0.55 + roll(12) / 100)) }
}
