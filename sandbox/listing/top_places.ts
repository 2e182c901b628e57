import type { Hono } from 'hono'
import { asOwner } from '../shop/stores'
import { changeCoins } from '../world/coins'
import { type Goods, market } from '../world/market'
import { DAY } from '../world/orders'
import { purseOf } from '../world/purses'
import { ok, refuseWith, requestFieldsOf, type World } from '../world/world'
import { pageOf } from './listings'

const HOUR = 3_600_000
/** Lowest bid for a top place, and the step between two bids, in 1/1,000 yuan. */
const LEAST = 990
const STEP = 10
const PLACES = 5
const SELLER = 2102

interface Bid {
  id_company: number
  id_goods: number
  price_offer: number
}

/** Days and bidding hours follow Shanghai time (UTC+8), whatever the time zone of this machine. */
const dayOf = (now: number) => Math.floor((now + 8 * HOUR) / DAY)
const hourOf = (now: number) => ((now + 8 * HOUR) % DAY) / HOUR
const isOpen = (now: number) => hourOf(now) >= 8 && hourOf(now) <= 18

/**
 * Creates the auction's data. `lists`: ids of the listings for which a company wants a top place, keyed by company id.
 * `bids`: keyed by day and part number. `wanted`: listings for whose part numbers simulated sellers bid every day.
 * `first`: the day on which the sandbox started.
 */
function topPlaces(world: World) {
  const own = world.data(market).goods.filter((one) => one.id_company === SELLER && one.state_goods === 4)
  const lists = new Map([[SELLER, own.slice(0, 23).map(({ id }) => id)]])
  return { lists, bids: new Map<string, Bid[]>(), wanted: own.slice(0, 10), first: dayOf(world.now()) }
}

/** Returns a day's bids for the top places of a part number, highest first. The first call creates sample bids. */
function bidsOf(world: World, code: string, day: number): Bid[] {
  const { bids, wanted, first } = world.data(topPlaces)
  const key = `${day} ${code}`
  const place = wanted.findIndex(({ code_goods }) => code_goods === code)
  if (!bids.has(key)) {
    const sellers = world
      .data(market)
      .goods.filter((one) => one.code_goods === code && one.id_company !== SELLER && one.state_goods === 4)
    // Before the day on which the sandbox started, only the test user "seller" bid for the first part number in
    // `wanted`. So today's search for this part number begins with a single top listing.
    const others = place < 0 || (place === 0 && day < first) ? [] : sellers.slice(0, place % 3 ? 6 : 3)
    const offers = others.map(({ id, id_company }, n) => ({
      id_company,
      id_goods: id,
      price_offer: LEAST + STEP * (others.length - n) * (3 + ((day + place * 5) % 9)),
    }))
    // The test user "seller" has a bid for every second part number, up to the day on which the sandbox started.
    if (day <= first && place >= 0 && place % 2 === 0) {
      const price_offer = (offers[Math.min(2, offers.length - 1)]?.price_offer ?? LEAST) + STEP
      offers.push({ id_company: SELLER, id_goods: wanted[place]!.id, price_offer })
    }
    bids.set(key, offers)
  }
  return bids.get(key)!.sort((a, b) => b.price_offer - a.price_offer)
}

/**
 * Returns the ids of the listings that come first in the search for a part number: from 7:00 to 18:00 those with
 * yesterday's five highest bids, at other times none.
 */
export function topListingsOf(world: World, code: string): number[] {
  const hour = hourOf(world.now())
  if (hour < 7 || hour > 18) return []
  return bidsOf(world, code, dayOf(world.now()) - 1)
    .slice(0, PLACES)
    .map(({ id_goods }) => id_goods)
}

/**
 * Routes for the daily auction of the top list: sellers bid for the five places at the top of tomorrow's search for a
 * part number.
 */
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

  /**
   * Adds a route that changes the list of listings for which a company wants a top place. `ids`: the listings that the
   * request names.
   */
  const addListRoute = (path: string, run: (list: number[], ids: number[]) => number[]) =>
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
  addListRoute('/topic/addtolist', (list, ids) => [...new Set([...ids, ...list])])
  addListRoute('/topic/delfromlist', (list, ids) => list.filter((id) => !ids.includes(id)))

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
      const formerBid = bids.find((bid) => bid.id_company === id_company)
      if (bids.some((bid) => bid.price_offer === price)) return refuseWith(c, '这个价格已经有人出过了')
      if (formerBid && formerBid.price_offer > price) return refuseWith(c, '您已经出过更高的价格了')
      if (!formerBid && price < (bids[PLACES - 1]?.price_offer ?? 0)) return refuseWith(c, '您的出价过低')
      const { coins } = purseOf(world, id_company)
      const why = { desc: `置顶出价：${listing.code_goods}`, val_desc: 9 }
      // If the company has already bid for this part number today, it pays only the difference to that bid.
      if (!changeCoins(world, coins, (formerBid?.price_offer ?? 0) - price, why))
        return refuseWith(c, 'Kalvo币余额不足，请充值')
      if (formerBid) Object.assign(formerBid, { id_goods, price_offer: price })
      else bids.push({ id_company, id_goods: listing.id, price_offer: price })

      if (!formerBid) world.after((18 - hourOf(now)) * HOUR, () => settle(listing.code_goods, dayOf(now), id_company))
      if (isOpen(now + 15_000)) world.after(15_000, () => raiseOutbidOffer(listing.code_goods, dayOf(now)))
      return ok(c)
    })
  })

  /** Refunds a company's bid when the day's bidding ends, unless the bid is among the five highest. */
  function settle(code: string, day: number, id_company: number): void {
    const place = bidsOf(world, code, day).findIndex((bid) => bid.id_company === id_company)
    if (place < PLACES) return
    const { price_offer } = bidsOf(world, code, day)[place]!
    changeCoins(world, purseOf(world, id_company).coins, price_offer, { desc: `置顶未成功：${code}`, val_desc: 4 })
  }

  /**
   * Simulates the reaction of a company whose bid has just dropped to the sixth place: raises this bid above the fifth.
   * Does nothing if a user of the company is active.
   */
  function raiseOutbidOffer(code: string, day: number): void {
    const bids = bidsOf(world, code, day)
    const [last, outbid] = [bids[PLACES - 1], bids[PLACES]]
    const price_offer = (last?.price_offer ?? 0) + STEP
    if (!last || !outbid || world.isActive(outbid.id_company)) return
    if (!bids.some((bid) => bid.price_offer === price_offer)) outbid.price_offer = price_offer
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
