import type { Hono } from 'hono'
import { asOwner } from '../shop/stores'
import { changeCoins } from '../world/coins'
import { type Goods, market } from '../world/market'
import { DAY } from '../world/orders'
import { purseOf } from '../world/purses'
import { ok, refuseWith, requestFieldsOf, type World } from '../world/world'
import { pageOf } from './listings'

const HOUR = 3_600_000
/** In 1/1,000 yuan. */
const LEAST = 990
const STEP = 10
const PLACES = 5
const SELLER = 2102

interface Bid {
  id_company: number
  id_goods: number
  price_offer: number
}

/** The marketplace keeps the time of Shanghai. */
const dayOf = (now: number) => Math.floor((now + 8 * HOUR) / DAY)
const hourOf = (now: number) => ((now + 8 * HOUR) % DAY) / HOUR
const isOpen = (now: number) => hourOf(now) >= 8 && hourOf(now) <= 18

/** The listings that companies want on top, the bids by day and part number, and those that others always bid for. */
function topPlaces(world: World) {
  const own = world.data(market).goods.filter((one) => one.id_company === SELLER && one.state_goods === 4)
  const lists = new Map([[SELLER, own.slice(0, 23).map(({ id }) => id)]])
  return { lists, bids: new Map<string, Bid[]>(), wanted: own.slice(0, 10), first: dayOf(world.now()) }
}

/** A day's bids for a part number, the highest first. Each day begins with what the other sellers offer. */
function bidsOf(world: World, code: string, day: number): Bid[] {
  const { bids, wanted, first } = world.data(topPlaces)
  const key = `${day} ${code}`
  const place = wanted.findIndex(({ code_goods }) => code_goods === code)
  if (!bids.has(key)) {
    const sellers = world
      .data(market)
      .goods.filter((one) => one.code_goods === code && one.id_company !== SELLER && one.state_goods === 4)
    // The first one has found out only today that others want its place too.
    const others = place < 0 || (place === 0 && day < first) ? [] : sellers.slice(0, place % 3 ? 6 : 3)
    const offers = others.map(({ id, id_company }, n) => ({
      id_company,
      id_goods: id,
      price_offer: LEAST + STEP * (others.length - n) * (3 + ((day + place * 5) % 9)),
    }))
    // The seller has taken part until today.
    if (day <= first && place >= 0 && place % 2 === 0) {
      const price_offer = (offers[Math.min(2, offers.length - 1)]?.price_offer ?? LEAST) + STEP
      offers.push({ id_company: SELLER, id_goods: wanted[place]!.id, price_offer })
    }
    bids.set(key, offers)
  }
  return bids.get(key)!.sort((a, b) => b.price_offer - a.price_offer)
}

/** The listings that stand on top of today's search for a part number, because they won yesterday. */
export function topListingsOf(world: World, code: string): number[] {
  const hour = hourOf(world.now())
  if (hour < 7 || hour > 18) return []
  return bidsOf(world, code, dayOf(world.now()) - 1)
    .slice(0, PLACES)
    .map(({ id_goods }) => id_goods)
}

/** Sellers bid, day by day, for the places at the top of the next day's search. */
export function topPlaceRoutes(app: Hono, world: World): void {
  const { goods } = world.data(market)
  const listOf = (id_company: number): Goods[] =>
    (world.data(topPlaces).lists.get(id_company) ?? []).flatMap((id) => goods.find((one) => one.id === id) ?? [])

  app.get('/topic/topicpage', (c) =>
    asOwner(c, world, (id_company) => {
      const code = (c.req.query('code') ?? '').toUpperCase()
      const found = listOf(id_company).filter(({ code_goods }) => code_goods.toUpperCase().includes(code))
      const page = pageOf(found, c.req.query())
      const list = page.list.map(({ id, code_goods }) => {
        const bids = bidsOf(world, code_goods, dayOf(world.now()))
        const selfOffer = bids.find((bid) => bid.id_company === id_company)
        return { id_goods: id, code_goods, selfOffer, offers: bids.slice(0, PLACES) }
      })
      return ok(c, { ...page, list })
    }),
  )

  /** Changes a company's list by what was named. */
  const change = (path: string, run: (list: number[], ids: number[]) => number[]) =>
    app.post(path, async (c) => {
      const ids: unknown = await requestFieldsOf(c)
      return asOwner(c, world, (id_company) => {
        const { lists } = world.data(topPlaces)
        const own = goods.filter((one) => one.id_company === id_company).map(({ id }) => id)
        if (!Array.isArray(ids) || !ids.length || !ids.every((id) => own.includes(id)))
          return refuseWith(c, '请选择型号')
        lists.set(id_company, run(lists.get(id_company) ?? [], ids))
        return ok(c)
      })
    })
  change('/topic/addtolist', (list, ids) => [...new Set([...ids, ...list])])
  change('/topic/delfromlist', (list, ids) => list.filter((id) => !ids.includes(id)))

  app.post('/topic/offer', async (c) => {
    const { id_goods, price_offer } = await requestFieldsOf(c)
    return asOwner(c, world, (id_company) => {
      const now = world.now()
      const price = Number(price_offer)
      const listing = listOf(id_company).find(({ id }) => id === id_goods)
      if (!listing) return refuseWith(c, '型号不在置顶列表中')
      if (!isOpen(now)) return refuseWith(c, '竞价时间为每天8:00-18:00')
      if (!(price >= LEAST) || price % STEP) return refuseWith(c, '出价有误')
      const bids = bidsOf(world, listing.code_goods, dayOf(now))
      const before = bids.find((bid) => bid.id_company === id_company)
      if (bids.some((bid) => bid.price_offer === price)) return refuseWith(c, '这个价格已经有人出过了')
      if (before && before.price_offer > price) return refuseWith(c, '您已经出过更高的价格了')
      if (!before && price < (bids[PLACES - 1]?.price_offer ?? 0)) return refuseWith(c, '您的出价过低')
      const { coins } = purseOf(world, id_company)
      const why = { desc: `置顶出价：${listing.code_goods}`, val_desc: 9 }
      // Who raises his bid pays the difference.
      if (!changeCoins(world, coins, (before?.price_offer ?? 0) - price, why))
        return refuseWith(c, 'Kalvo币余额不足，请充值')
      if (before) Object.assign(before, { id_goods, price_offer: price })
      else bids.push({ id_company, id_goods: listing.id, price_offer: price })

      if (!before) world.after((18 - hourOf(now)) * HOUR, () => settle(listing.code_goods, dayOf(now), id_company))
      if (isOpen(now + 15_000)) world.after(15_000, () => answer(listing.code_goods, dayOf(now)))
      return ok(c)
    })
  })

  /** Who has won nothing gets his coins back. */
  function settle(code: string, day: number, id_company: number): void {
    const place = bidsOf(world, code, day).findIndex((bid) => bid.id_company === id_company)
    if (place < PLACES) return
    const { price_offer } = bidsOf(world, code, day)[place]!
    changeCoins(world, purseOf(world, id_company).coins, price_offer, { desc: `置顶未成功：${code}`, val_desc: 4 })
  }

  /** Who has lost his place bids for the last one again, unless somebody plays him. */
  function answer(code: string, day: number): void {
    const bids = bidsOf(world, code, day)
    const [last, out] = [bids[PLACES - 1], bids[PLACES]]
    const price_offer = (last?.price_offer ?? 0) + STEP
    if (!last || !out || world.isActive(out.id_company)) return
    if (!bids.some((bid) => bid.price_offer === price_offer)) out.price_offer = price_offer
  }

  app.get('/topic/top/today', (c) =>
    asOwner(c, world, () => {
      const day = dayOf(world.now()) - 1
      const { wanted, bids } = world.data(topPlaces)
      const others = [...bids.keys()]
        .filter((key) => key.startsWith(`${day} `))
        .map((key) => key.slice(`${day} `.length))
      const codes = new Set([...wanted.map(({ code_goods }) => code_goods), ...others])
      const winners = [...codes].flatMap((code_goods) =>
        bidsOf(world, code_goods, day)
          .slice(0, PLACES)
          .map(({ price_offer: price }, n) => ({ code_goods, price, rank: n + 1 })),
      )
      return ok(c, winners)
    }),
  )
}
