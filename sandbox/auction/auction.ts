/*
 * Registers the HTTP routes through which the sandbox plays the server side of auctions. A
 * bidder's path runs through several of them: he applies for qualification, loads the deposit
 * details, bids, and fetches the order if he has won. The first two steps finish later through
 * `world.after`, so a client sees their result only in a later request. Lots, followed lots and
 * payment requests are kept in `world.data`, not in this module. `lot.numbers` connects the steps:
 * it maps a company to its bidder number, by which the winner is recognised.
 */
import type { Context, Hono } from 'hono'
import { currentPrice, leadingBid } from '../../src/auction/bidding/bids'
import { divisionName } from '../../src/common/region/region'
import { settings } from '../../src/settings'
import { notify } from '../world/notices'
import { DAY } from '../world/orders'
import { type Company, ok, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'
import { bid, runAuctions, scheduleRivalBid, withdrawLot } from './bidding'
import { registerDeposit } from './deposits'
import {
  DEPOSIT_DEADLINE_MINUTES,
  DEPOSIT_MATCHING_MINUTES,
  EXTENSION_MINUTES,
  type KeptLot,
  lotOf,
  lotRecord,
  lots,
  mainPictureOf,
} from './lots'
import { seedBidder } from './seeds'

/** The lots that each user follows, the latest first, keyed by user id. */
const follows = (world: World) =>
  new Map([
    [
      world.person('buyer').user.id,
      [...world.data(lots).values()]
        .filter(({ state_goods }) => state_goods > 3)
        .slice(0, 17)
        .map((lot, n) => ({ lot, ltm_create: world.now() - n * 0.4 * DAY })),
    ],
  ])

/** Adds the routes for lots and their auctions: details, bids, deposits, lists, and following a lot. */
export function auctionRoutes(app: Hono, world: World): void {
  seedBidder(world)
  runAuctions(world)
  testRoutes(app, world)
  // `run` has to return its response directly, so a handler that reads the request body awaits
  // that first. An unknown lot never reaches `run`.
  const withLot = (c: Context, run: (lot: KeptLot) => Response) => {
    const lot = lotOf(world, c.req.param('lot'))
    return lot ? run(lot) : refuseWith(c, '商品不存在')
  }

  const parameters = {
    [settings.lateBidsParameter]: EXTENSION_MINUTES,
    [settings.depositStopParameter]: DEPOSIT_DEADLINE_MINUTES,
    [settings.depositFoundParameter]: DEPOSIT_MATCHING_MINUTES,
  }
  // The ids come from the settings, so each parameter gets a route of its own. Its value goes out
  // as text.
  for (const [id, value] of Object.entries(parameters))
    app.get(`/anon/goods/auction/bizparam/${id}`, (c) => ok(c, { param_value: String(value) }))

  app.get('/anon/goods/getgoods/:lot', (c) =>
    withLot(c, (lot) =>
      lot.state_goods > 3 ? ok(c, lotRecord(lot), { server_time: world.now() }) : refuseWith(c, '商品尚未上架'),
    ),
  )
  app.get('/anon/goods/auction/get/pros/:lot', (c) => withLot(c, (lot) => ok(c, lotRecord(lot))))
  app.get('/anon/goods/auction/elements/:lot', (c) =>
    withLot(c, ({ interested }) => ok(c, [{ id_element: 1, value_element: interested }])),
  )
  app.get('/anon/user/get/division/:id', (c) => ok(c, divisionName(c.req.param('id'))))
  app.get('/anon/company/get/info/:id', (c) => {
    const company = world.companies.get(Number(c.req.param('id')))
    return company ? ok(c, { company_name: company.company_name }) : refuseWith(c, '公司不存在')
  })

  // ---- Bids for a lot ----

  app.get('/anon/goods/auction/competitive/detail/:lot', (c) =>
    withLot(c, (lot) => {
      // Visitors without a company look up 0 instead of an id, so they can load the bids too, just
      // without a bidder number.
      const id_auction = lot.numbers.get(world.personOf(c)?.company?.company_id ?? 0)
      return ok(c, lot.bids, { id_auction, server_time: world.now() })
    }),
  )
  app.get('/anon/goods/auction/competitive/max/:lot', (c) => withLot(c, ({ bids }) => ok(c, leadingBid(bids))))
  app.post('/buyers/competitive/:lot', async (c) => {
    const { price } = await requestFieldsOf(c)
    return withSignedIn(c, world, ({ company }) =>
      withLot(c, (lot) => {
        // `bid` returns the reason for a refusal, or nothing if the bid stands. The rival is
        // scheduled only after that, so a refused bid provokes no counterbid.
        const why = bid(world, lot, company?.company_id ?? 0, Number(price))
        if (why) return refuseWith(c, why)
        scheduleRivalBid(world, lot)
        return ok(c)
      }),
    )
  })

  // ---- A bidder's deposit, qualification and order ----

  app.get('/buyers/deposit/info/:lot', (c) =>
    withLot(c, (lot) => {
      const number = lot.numbers.get(world.personOf(c)?.company?.company_id ?? 0)
      return ok(c, number && { id_auction: number })
    }),
  )
  app.get('/buyers/deposit/account/:lot', (c) =>
    withSignedIn(c, world, ({ user, company }) =>
      withLot(c, (lot) => {
        const { money_deposit } = lot
        // A negative `id_bank_member` means that the company isn't qualified: -1 before it
        // applies, -2 while it waits. Loading the details then doesn't count towards a payment.
        if (company && !(Number(company.id_bank_member) < 0)) simulateTransfer(world, company, lot)
        // Lies between 120 and 1080 and stays the same for a user on each load: user 100 gets 3 ×
        // 10 + 120 = 150.
        const money_addition = (user.id % 97) * 10 + 120
        return ok(c, {
          name_bank_platform: settings.operator,
          id_bank_pay_to: '755900012610102',
          money_deposit,
          money_addition,
          money_deposit_actual: money_deposit + money_addition,
        })
      }),
    ),
  )
  app.get('/company/apply/bankmember', (c) =>
    withSignedIn(c, world, ({ company }) => {
      if (!company) return refuseWith(c, '请先完成企业实名认证')
      // Only -1 starts an application. It becomes -2 before the timer is set, so a repeated
      // request within the 20 seconds just returns -2 and starts no second timer.
      if (Number(company.id_bank_member) === -1) {
        company.id_bank_member = '-2'
        world.after(20_000, () => qualify(world, company))
      }
      return ok(c, undefined, { id_bank_member: company.id_bank_member })
    }),
  )
  app.get('/buysaler/get/order/goods/:lot', (c) =>
    withSignedIn(c, world, ({ company }) =>
      withLot(c, (lot) => {
        const winner = leadingBid(lot.bids)?.id_auction
        const his = company && [lot.numbers.get(company.company_id), lot.id_company]
        // Only the winner and the seller get the order. `id_order` also guards the comparison:
        // without bids, `winner` is undefined, and so is the number of a company that has none,
        // and the two would count as equal.
        if (!lot.id_order || !his || !(his[0] === winner || his[1] === company.company_id))
          return refuseWith(c, '订单不存在')
        return ok(c, { id_order: lot.id_order })
      }),
    ),
  )

  // ---- Lists of lots, and following a lot ----

  app.get('/anon/goods/list/query', (c) => {
    const { catelogs, name = '', page_no = '1', page_size = '7' } = c.req.query()
    // Sorting by state puts running auctions (6) ahead of those still to come (7). Lots in the
    // same state keep their order, since the sort is stable.
    const found = [...world.data(lots).values()]
      .filter((lot) => lot.state_goods > 3 && (!catelogs || lot.catelog_goods === catelogs))
      .filter(({ name_goods }) => name_goods.toLowerCase().includes(name.toLowerCase()))
      .sort((a, b) => a.state_goods - b.state_goods)
    const [page, size] = [Number(page_no), Number(page_size)]
    // With size 7, page 2 is `slice(7, 14)`, and 15 lots make 3 pages. The starting price stands
    // in while `currentPrice` is 0.
    const goods = found.slice((page - 1) * size, page * size).map((lot) => ({
      ...lotRecord(lot),
      url_pic: mainPictureOf(c, lot),
      amount_bid: lot.bids.length,
      amount_interested: lot.interested,
      price: currentPrice(lot.bids) || lot.money_start,
    }))
    return ok(c, { goods, page_no: page, page_amount: Math.ceil(found.length / size) })
  })
  app.get('/buysaler/store/goods/page', (c) =>
    withSignedIn(c, world, ({ user }) => {
      const [page, size] = [Number(c.req.query('currentPage')), Number(c.req.query('pageSize'))]
      const list = of(user.id)
        .slice((page - 1) * size, page * size)
        .map(({ lot, ltm_create }) => ({ ...lotRecord(lot), ltm_create, url_pic: mainPictureOf(c, lot) }))
      return ok(c, undefined, { page: { list, totalPage: Math.ceil(of(user.id).length / size) } })
    }),
  )

  // Handlers above already use this constant. That works because they run only when a request
  // arrives, after it has been set.
  const of = (id: number) => world.data(follows).get(id) ?? []
  app.get('/buysaler/has/stored/goods/:lot', (c) =>
    withLot(c, (lot) =>
      ok(
        c,
        of(world.personOf(c)?.user.id ?? 0).some((one) => one.lot === lot),
      ),
    ),
  )
  const follow = (on: boolean) => (c: Context) =>
    withSignedIn(c, world, ({ user }) =>
      withLot(c, (lot) => {
        // Taking the lot out first keeps it from appearing twice: following it again moves it to
        // the front with a new time, and unfollowing a lot that isn't in the list changes nothing.
        const others = of(user.id).filter((one) => one.lot !== lot)
        world.data(follows).set(user.id, on ? [{ lot, ltm_create: world.now() }, ...others] : others)
        return ok(c)
      }),
    )
  app.post('/buysaler/store/goods/:lot', follow(true))
  app.post('/buysaler/unstore/goods/:lot', follow(false))
}

const accountRequests = () => new Set<string>()
/**
 * Simulates the bank transfer of a deposit, because testers can't transfer money: if a company loads the payment
 * details for its deposit a second time, the deposit counts as paid.
 */
function simulateTransfer(world: World, { company_id }: Company, lot: KeptLot): void {
  // The space keeps pairs apart: company 1 with lot 23 differs from company 12 with lot 3. The
  // pair is looked up before it is added, so the first load only leaves a mark.
  const [before, read] = [world.data(accountRequests), `${company_id} ${lot.id_goods_revision}`]
  if (before.has(read)) world.after(8_000, () => registerDeposit(world, company_id, lot))
  before.add(read)
}

/**
 * Qualifies a company for bidding. Also registers its deposits for all running auctions, so that testers can bid at
 * once.
 */
function qualify(world: World, company: Company): void {
  const { company_id } = company
  company.id_bank_member = String(company_id)
  // Passes over the company's own lots, because there it is the seller.
  for (const lot of world.data(lots).values())
    if (lot.state_goods === 6 && lot.id_company !== company_id) registerDeposit(world, company_id, lot)
  const text = '沙箱已替您缴纳正在竞买的竞品的保证金，现在可以出价'
  notify(world, company_id, { type_msg: 83, id_ref: company_id, content_msg: '竞买资格审核通过', text })
}

/**
 * Adds routes that the real servers don't have, for tests and testers: they list the lots, register a deposit, withdraw
 * a lot, and set a company's qualification.
 */
function testRoutes(app: Hono, world: World): void {
  app.get('/sandbox/auctions', (c) =>
    c.json(
      [...world.data(lots).values()].map((lot) => ({
        id: lot.id_goods_revision,
        state: lot.state_goods,
        name: lot.name_goods,
        start: new Date(lot.ltm_auction_start),
        end: new Date(lot.ltm_auction_end),
        price: currentPrice(lot.bids) / 1_000,
      })),
    ),
  )
  app.post('/sandbox/auctions/deposit', async (c) => {
    const { as, id } = await requestFieldsOf(c)
    const [{ company }, lot] = [world.person(String(as)), lotOf(world, id)]
    // Throws instead of refusing, so that a wrong argument in a test isn't mistaken for a refusal
    // by the auction rules.
    if (!company || !lot) throw new Error('as is somebody with a company, id a lot')
    // Calls `registerDeposit` directly, without the two loads and the 8 seconds that the payment
    // route needs.
    registerDeposit(world, company.company_id, lot)
    return c.json({})
  })
  app.post('/sandbox/auctions/withdraw', async (c) => {
    const lot = lotOf(world, (await requestFieldsOf(c)).id)
    if (!lot || ![6, 7].includes(lot.state_goods)) throw new Error('id is a lot whose auction runs or is still to come')
    withdrawLot(world, lot)
    return c.json({})
  })
  app.post('/sandbox/auctions/qualification', async (c) => {
    const { as, id_bank_member } = await requestFieldsOf(c)
    const { company } = world.person(String(as))
    if (!company || !Number.isFinite(Number(id_bank_member))) throw new Error('id_bank_member is a number: -1, -2, 0 …')
    // Setting -1 lets a test go through the application again, as `/company/apply/bankmember`
    // starts only from there.
    company.id_bank_member = String(id_bank_member)
    return c.json({})
  })
}
