/*
 * Answers a buyer's requests in the mall: details of listings and stores, favourites, pictures,
 * papers, the start screen's lists and the search. `mallRoutes` registers the routes and hands
 * `offer` to `homeLists` and `search`, so that listings leave with their store's name and level.
 * Listings, stores and favourites live in the shared `market` data, so changes made elsewhere in
 * the sandbox show up here. The search also keeps a counter per user, which decides when a captcha
 * is due.
 */
import type { Context, Hono } from 'hono'
import { settings } from '../../src/settings'
import type { Offer } from '../../src/trade/listing/listing'
import { drawPdf } from '../files/document'
import { drawGoods, drawLogo, drawReel } from '../files/drawings'
import { labelsOf } from '../listing/labels'
import { topListingsOf } from '../listing/top_places'
import { storeRecordOf } from '../shop/deposit_data'
import { type Goods, market } from '../world/market'
import { FIRST_GOODS, RECOMMENDED_STORES, SELLERS } from '../world/sellers'
import { ok, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'
import { drawCaptcha } from './captcha'
import { purchaseRequestRoutes } from './purchase_requests'

/**
 * How often a user has searched since he last entered a captcha, and the code of his current captcha. Keyed by user id,
 * or by IP address if nobody is signed in.
 */
export const searches = () => new Map<string, { count: number; captcha: string }>()
const FREE_SEARCHES = 20

export function mallRoutes(app: Hono, world: World): void {
  const trade = () => world.data(market)
  // An id that isn't numeric becomes NaN, which equals no listing id, so `known` finds nothing.
  const idOf = (c: Context, name = 'id') => Number(c.req.param(name))
  const known = (id: number) => trade().goods.find((one) => one.id === id)
  // Returns a copy, so the stored listing stays as it is. The listing's company must have an entry
  // in `stores`, or this throws.
  const offer = (one: Goods): Offer & Goods => {
    const { name, level } = trade().stores.get(one.id_company)!
    return { ...one, company_name: name, level }
  }

  homeLists(app, world, offer)
  search(app, world, offer)
  purchaseRequestRoutes(app, world)

  app.get('/anon/ic/goods/:id', (c) => {
    const one = known(idOf(c))
    // The real servers send some links to documents as full URLs and others as paths, so the sandbox does both.
    const url_file = one?.url_file && one.id % 4 ? new URL(one.url_file, c.req.url).href : one?.url_file
    // Listing 8 keeps its path because 8 is divisible by 4; listing 9 gets a full URL with the
    // host of the current request. An empty `url_file` stays empty.
    return one ? ok(c, { ...one, url_file }) : refuseWith(c, '商品不存在')
  })
  // An unknown listing gives an empty list here, not an error as in the route above.
  app.get('/anon/ic/price/:id', (c) => ok(c, known(idOf(c))?.prices ?? []))
  app.get('/anon/ic/delivery/:id', (c) => ok(c, known(idOf(c))?.deliveries ?? []))

  app.get('/anon/icshop/info/:id', (c) => ok(c, storeRecordOf(world, idOf(c))))
  app.get('/anon/icshop/pics/:id', (c) => ok(c, trade().pictures.get(idOf(c)) ?? []))
  app.get('/anon/shoplabel/labels/:id', (c) => ok(c, labelsOf(world, idOf(c))))
  app.get('/anon/shoplabel/shops/:id', (c) => {
    const wanted = familyOf(idOf(c))
    const having = [...trade().stores.values()].filter(({ id_company }) =>
      labelsOf(world, id_company).some(({ id_catelog }) => wanted.has(id_catelog)),
    )
    return ok(
      c,
      having.map(({ id_company, name }) => ({ id_company, name })),
    )
  })
  /**
   * Returns the ids of a category, its parent and its children. So buyers who look for stores under 降压芯片 (step-down
   * converters) also find stores with the label of the parent category, 电源管理 (power management).
   */
  function familyOf(id: number): Set<number> {
    const { categories } = trade()
    const parent = (of: number) => categories.find((category) => category.id_catelog === of)?.id_catelog_parent ?? 0
    // Finds direct children only: the parent of a grandchild is another id. `parent` gives 0 for
    // an id that isn't in the list, so the returned set may contain 0.
    const below = categories.map((category) => category.id_catelog).filter((one) => parent(one) === id)
    return new Set([id, parent(id), ...below])
  }

  app.get('/anon/ic/categorys', (c) => ok(c, trade().categories))
  app.get('/anon/goods/categorys', (c) => ok(c, trade().auctionCategories))

  app.post('/anon/company/companys/orgtype', async (c) => {
    const ids = await c.req.json<(number | string)[]>()
    // Companies that are unknown or have no type are left out of the answer, so the caller must
    // expect missing keys.
    const types = ids.flatMap((id) => {
      const type = world.companies.get(Number(id))?.org_type
      return type ? [[id, type]] : []
    })
    return ok(c, Object.fromEntries(types))
  })
  app.get('/anon/company/get/companyname/:id', (c) => {
    const company = world.companies.get(idOf(c))
    if (!company) return refuseWith(c, '公司不存在')
    const { company_name, company_address = '' } = company
    return ok(c, { company_name, company_address })
  })

  app.get('/ic/store/check/:id', (c) =>
    withSignedIn(c, world, ({ user }) => ok(c, marked(user.id).has(idOf(c)) ? 'y' : 'n')),
  )
  app.post('/ic/store/:id', (c) =>
    withSignedIn(c, world, ({ user }) => {
      if (!known(idOf(c))) return refuseWith(c, '商品不存在')
      marked(user.id).add(idOf(c))
      return ok(c)
    }),
  )
  app.post('/ic/store/cancel/:id', (c) =>
    withSignedIn(c, world, ({ user }) => {
      // Needs no check of the listing: deleting an id that isn't in the set changes nothing.
      // Likewise, marking a listing twice keeps one entry.
      marked(user.id).delete(idOf(c))
      return ok(c)
    }),
  )
  // Stores the new set on first use, so that what the routes add to it is still there at the next
  // request.
  function marked(user: number): Set<number> {
    const { favourites } = trade()
    if (!favourites.has(user)) favourites.set(user, new Set())
    return favourites.get(user)!
  }

  // Must come before the route with `:file`, which would also match this path and answer 404, as
  // "reel.png" doesn't start with a number.
  app.get('/app/goods/reel.png', (c) => picture(c, drawReel()))
  app.get('/app/goods/:file', (c) => {
    // `parseInt` stops at the first character that isn't a digit, so "12.png" picks the part at
    // index 12.
    const part = trade().parts[parseInt(c.req.param('file'))]
    if (!part) return c.notFound()
    const names = part.path.slice(1).map((category) => category.name_catelog)
    return picture(c, drawGoods(part.code, part.pack, names.join()))
  })
  app.get('/app/shops/:file', (c) => {
    const logo = SELLERS.find(({ company_id }) => company_id === parseInt(c.req.param('file')))?.logo
    return logo ? picture(c, drawLogo(logo)) : c.notFound()
  })
  app.get('/resources/:file', (c) => {
    const name = c.req.param('file').replace(/\.pdf$/, '')
    // A name without an entry in `PAPERS` still gets a document: a sample data sheet with the name
    // in its title.
    const [title, ...lines] = PAPERS[name] ?? [`${name} 数据手册`, '沙箱里的示例文件。', '参数、封装尺寸与典型应用。']
    return c.body(new Uint8Array(drawPdf(title!, lines)), 200, { 'content-type': 'application/pdf' })
  })
}

/**
 * Keyed by file name without ".pdf". The first string is the title, the others are the lines below
 * it.
 */
const PAPERS: Record<string, string[]> = {
  xfzbzfw: [
    '消费者保障服务',
    '买家在线下单付款后，卖家未按约定交货的，',
    '平台核实后以卖家保证金向买家赔付，最高为订单金额的 3%。',
    '申请方式：在订单页面提交，客服在三个工作日内答复。',
  ],
  xxsc: ['常用元器件选型手册', '单片机、电源、放大器、接口、存储器', '按封装与参数查找，附国产替代对照。'],
}

const picture = (c: Context, drawn: string) =>
  c.body(drawn, 200, { 'content-type': 'image/svg+xml', 'cache-control': 'max-age=3600' })

/**
 * Adds the routes for the mall's start screen: recommended listings and stores, and further offers. On the real
 * servers, the recommendations are JavaScript files that are written by hand.
 */
function homeLists(app: Hono, world: World, offer: (one: Goods) => Offer): void {
  const DAY = 86_400_000
  // Gives the UTC date as YYYY-MM-DD, counted from the sandbox's clock; negative `days` lie in the
  // past.
  const dayIn = (days: number) => new Date(world.now() + days * DAY).toISOString().slice(0, 10)

  app.get(settings.designatedGoods, (c) => {
    const { goods } = world.data(market)
    const shown = [2102, 2111, 2113, 2112].map((seller, n) => {
      // Each of these sellers must have a listing for its first part number in `FIRST_GOODS`, or
      // the request fails.
      const first = goods.find((one) => one.id_company === seller && one.code_goods === FIRST_GOODS[seller]![0])!
      // The mixed quotes are valid JavaScript but not JSON, so a client can't simply pass the list
      // to `JSON.parse`.
      return `    {"id": "${first.id}", 'id_company': '${seller}', "day": "${dayIn(60 - n)}", "name": "${first.code_goods}"}`
    })
    return c.text(`var goods = \r\n    [\r\n${shown.join(',\r\n')}\r\n    ]`)
  })

  app.get(settings.recommendedStores, (c) => {
    const entry = (id: number, days: number) => {
      const { company_name, desc_shop } = SELLERS.find((seller) => seller.company_id === id)!
      return { id, name: company_name, desc_shop, day: dayIn(days) }
    }
    const others = SELLERS.map((seller) => seller.company_id).filter((id) => !RECOMMENDED_STORES.includes(id))
    const list = [
      ...others.slice(0, 12).map((id) => entry(id, 30)), // only the website shows these: the app skips 12 stores
      ...RECOMMENDED_STORES.map((id, n) => entry(id, 90 - n)),
      ...others.slice(12).map((id) => entry(id, -30)),
    ]
    return c.text(`var shops = ${JSON.stringify(list)}`)
  })

  app.get(settings.storesToVisit, (c) => {
    // Within a group, the stores follow the order of `SELLERS`, not that of `ids`.
    const group = (ids: number[]) =>
      SELLERS.flatMap(({ company_id, company_name }) =>
        ids.includes(company_id) ? { id: company_id, name: company_name } : [],
      )
    return c.json({ data: [group(RECOMMENDED_STORES.slice(0, 8)), group(RECOMMENDED_STORES.slice(8))] })
  })

  app.post('/anon/ic/query/by/norecom', async (c) => {
    const ids = (await c.req.json<(number | string)[]>()).map(Number)
    const { goods } = world.data(market)
    // Selects up to two listings from each store, and each part number only once.
    const found: Goods[] = []
    const taken = new Set(goods.filter((one) => ids.includes(one.id)).map((one) => one.code_goods))
    // Going through the ids twice gives each store a first listing before a store gets its second.
    for (const id of [...ids, ...ids]) {
      const own = goods.filter((one) => one.id_company === id && one.url_pic && !taken.has(one.code_goods))
      // Makes a fixed choice that differs between stores: with five listings left, store 2102 gets
      // index 14,714 % 5 = 4. With none left, the remainder is NaN and `next` is undefined.
      const next = own[(id * 7) % own.length]
      if (!next) continue
      taken.add(next.code_goods)
      found.push(next)
    }
    return ok(c, found.map(offer))
  })

  // The ids are strings because they exceed the integers that a number holds exactly. The time is
  // computed per request, so it stays 30 or 60 days ahead.
  for (const [id, days] of Object.entries({ '612947673745317888': 30, '612948221752107008': 60 }))
    app.get(`/anon/goods/auction/bizparam/${id}`, (c) => ok(c, { param_value: String(world.now() + days * DAY) }))
}

function search(app: Hono, world: World, offer: (one: Goods) => Offer & Goods): void {
  const sessionOf = (c: Context) => {
    // Requests with neither a signed-in user nor the header share the key "here", and so one
    // counter and one captcha.
    const who = String(world.personOf(c)?.user.id ?? c.req.header('x-forwarded-for') ?? 'here')
    const session = world.data(searches).get(who) ?? { count: 0, captcha: '' }
    world.data(searches).set(who, session)
    return session
  }
  // A missing code becomes an empty string, which every part number contains, so such a search
  // finds all listings on sale.
  const plain = (code: unknown) => String(code ?? '').toUpperCase()
  /**
   * Returns the listings on sale whose part number contains `code`. Exact matches come first. The others are sorted by
   * latest refresh, store level and stock.
   */
  const find = (code: string, id_company?: unknown) =>
    world
      .data(market)
      .goods.filter((one) => one.state_goods === 4 && plain(one.code_goods).includes(code))
      .filter((one) => !id_company || one.id_company === Number(id_company))
      .map(offer)
      .sort(
        (a, b) =>
          Number(b.code_goods === code) - Number(a.code_goods === code) ||
          (b.ltm_refresh ?? 0) - (a.ltm_refresh ?? 0) ||
          b.level - a.level ||
          b.stock - a.stock,
      )
  const pageOf = <T>(list: T[], { page_no = 1, page_size = 20 }: Record<string, unknown>) =>
    list.slice((Number(page_no) - 1) * Number(page_size), Number(page_no) * Number(page_size))

  app.get('/get/validcode', (c) => {
    const session = sessionOf(c)
    // Gives four digits from 1000 to 9999: a new id of 300 leads to 11,100 % 9,000 = 2,100 and so
    // to 3100. It replaces the former captcha, whose picture is then useless.
    session.captcha = String(1_000 + ((world.newId() * 37) % 9_000))
    return c.text(drawCaptcha(session.captcha).toString('base64'))
  })

  app.post('/anon/ic/query/pc', async (c) => {
    const body = await requestFieldsOf(c)
    const session = sessionOf(c)
    if (session.count >= FREE_SEARCHES) {
      if (!body.validCode) return refuseWith(c, 'NEEDVALID')
      // The comparison is strict, so the code must arrive as a string. Refused searches don't
      // raise the counter.
      if (body.validCode !== session.captcha) return refuseWith(c, 'ERRORVALID')
      // The search with the right code counts as the first of the next 20, as the counter goes up
      // right after this.
      session.count = 0
    }
    session.count++

    const found = find(plain(body.code))
    const won = topListingsOf(world, plain(body.code))
    // Auction winners come before listings with `is_top`, and winners that are no longer on sale
    // drop out. `Set` and `includes` below compare objects, so both lists must come from the same
    // `found`: another call of `find` would create new copies.
    const top = [...won.flatMap((id) => found.find((one) => one.id === id) ?? []), ...found.filter((one) => one.is_top)]
    const topids = [...new Set(top)].map((one) => ({ ...one, org_type: world.companies.get(one.id_company)?.org_type }))
    const groups = new Map<number, Offer[]>()
    for (const one of found.filter((one) => !top.includes(one))) {
      groups.set(one.id_company, [...(groups.get(one.id_company) ?? []), one])
    }
    // A page counts stores, not listings, while `totalCount` counts listings, including the top
    // ones. Stores appear in the order of their best listing.
    return ok(c, { list: pageOf([...groups.values()], body), topids, totalCount: found.length })
  })

  app.on('POST', ['/anon/ic/query', '/anon/ic/query/'], async (c) => {
    const body = await requestFieldsOf(c)
    const found = find(plain(body.code), body.id_company)
    const page = pageOf(found, body)
    const totalPage = Math.ceil(found.length / Number(body.page_size ?? 20))
    // Wraps the page in one group, to match the nested lists of the search above. With 41 listings
    // and 20 per page, `totalPage` is 3.
    return ok(c, { list: page.length ? [page] : [], totalCount: found.length, totalPage })
  })

  app.post('/icquerys/add', async (c) => {
    const need = await requestFieldsOf(c)
    if (!need.code_ic || !need.tel) return refuseWith(c, '请填写型号和手机号')
    // Keeps the request as it was sent; the id in the answer isn't stored with it.
    world.data(market).needs.push(need)
    return ok(c, { id: world.newId() })
  })
}
