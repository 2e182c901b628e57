import type { Context, Hono } from 'hono'
import { type KeptPurchaseRequest, market, REQUEST_ANSWERS } from '../world/market'
import { notify } from '../world/notices'
import { ok, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'

const REPORT_TYPES = ['虚假信息', '广告骚扰', '辱骂攻击', '诱导线下付款', '其他']

/** Adds the routes for purchase requests, and for the messages between their buyers and the sellers who reply. */
export function purchaseRequestRoutes(app: Hono, world: World): void {
  const trade = () => world.data(market)
  const seekOf = (c: Context) => trade().seeks.find((seek) => seek.id === Number(c.req.param('id')))
  const messageOf = (id: string) => [...trade().messages.values()].flat().find((message) => message.id === Number(id))
  const pageOf = (c: Context, list: KeptPurchaseRequest[]) => {
    const size = Number(c.req.query('size') ?? 10)
    const from = (Number(c.req.query('page') ?? 1) - 1) * size
    return ok(c, { list: list.slice(from, from + size), totalCount: list.length })
  }

  const buyerOf = ({ id_company, uid }: KeptPurchaseRequest) => id_company || uid

  function write(seek: KeptPurchaseRequest, id_company: number, content: string): void {
    const message = { id: world.newId(), id_company, content, ltm_create: world.now(), list: [] }
    trade().messages.get(seek.id)!.push(message)
    seek.count_reply++
    const told = { type_msg: 83, id_ref: seek.id, content_msg: '求购信息收到新留言' }
    notify(world, buyerOf(seek), { ...told, text: `<b>${seek.code}</b>` })
  }

  /**
   * Replies to a purchase request on behalf of up to two stores that sell the part. Stores with active users reply
   * themselves.
   */
  function letStoresReply(seek: KeptPurchaseRequest): void {
    const have = trade().goods.filter((one) => one.state_goods === 4 && one.code_goods === seek.code.toUpperCase())
    const sellers = new Set(have.map(({ id_company }) => id_company).filter((id) => id !== seek.id_company))
    for (const [n, id_company] of [...sellers].slice(0, 2).entries()) {
      const act = () => write(seek, id_company, REQUEST_ANSWERS[n]!)
      world.actWhenInactive(id_company, buyerOf(seek), (n + 1) * 5_000, () => true, act)
    }
  }

  app.get('/goodsic/packages', (c) => {
    const typed = (c.req.query('pack') ?? '').toUpperCase()
    const packs = [...new Set(trade().goods.map((one) => one.package_goods))].sort()
    return ok(c, packs.filter((pack) => pack.toUpperCase().includes(typed)).slice(0, 30))
  })

  app.post('/purchase/add', async (c) => {
    const sent = await requestFieldsOf(c)
    return withSignedIn(c, world, ({ user, company }) => {
      if (!/^.{3,35}$/s.test(String(sent.code ?? ''))) return refuseWith(c, '型号必须为3-35位的字符')
      const seek: KeptPurchaseRequest = {
        ...(sent as unknown as KeptPurchaseRequest),
        id: world.newId(),
        uid: user.id,
        id_company: company?.company_id ?? 0,
        id_category: Number(sent.id_category),
        count_reply: 0,
        state: 1,
        ltm_create: world.now(),
        hot: 0,
      }
      trade().seeks.unshift(seek)
      trade().messages.set(seek.id, [])
      // The platform's review ends after 20 s. It refuses requests with a forbidden word, and publishes the others.
      world.after(20_000, () => {
        seek.state = /假货|高仿|走私/.test(seek.code + seek.desc) ? -1 : 2
        if (seek.state === 2) letStoresReply(seek)
      })
      return ok(c, { id: seek.id })
    })
  })

  app.get('/anon/purchase/list', (c) => {
    const code = (c.req.query('code') ?? '').toUpperCase()
    const order = Number(c.req.query('order') ?? 0)
    const value = (seek: KeptPurchaseRequest) => (order < 2 ? seek.ltm_create : seek.hot)
    const open = trade()
      .seeks.filter((seek) => seek.state === 2 && seek.ltm_create + seek.day_valid * 86_400_000 > world.now())
      .filter((seek) => seek.code.toUpperCase().includes(code))
    return pageOf(
      c,
      open.sort((a, b) => (order % 2 ? value(a) - value(b) : value(b) - value(a))),
    )
  })
  app.get('/purchase/company/list', (c) =>
    withSignedIn(c, world, ({ user, company }) =>
      pageOf(
        c,
        trade().seeks.filter((seek) => (company ? seek.id_company === company.company_id : seek.uid === user.id)),
      ),
    ),
  )

  app.get('/purchase/report/types', (c) =>
    ok(
      c,
      REPORT_TYPES.map((type, n) => ({ id: n + 1, type })),
    ),
  )
  app.get('/anon/purchase/:id', (c) => {
    const seek = seekOf(c)
    return seek ? ok(c, seek) : refuseWith(c, '求购信息不存在')
  })
  app.post('/anon/purchase/increase/hot/:id', (c) => {
    const seek = seekOf(c)
    if (seek) seek.hot++
    return ok(c)
  })
  app.get('/anon/purchase/reply/list/:id', (c) => ok(c, trade().messages.get(Number(c.req.param('id'))) ?? []))

  // With these requests, the app reports which messages were read. The sandbox ignores them, because it doesn't count
  // unread messages.
  app.post('/purchase/read/reply/bybuyer', (c) => ok(c))
  app.post('/purchase/read/reply/:message', (c) => ok(c))

  app.post('/purchase/reply/:id', async (c) => {
    const { content } = await requestFieldsOf(c)
    return withSignedIn(c, world, ({ company }) => {
      const seek = seekOf(c)
      if (!seek) return refuseWith(c, '求购信息不存在')
      if (!company) return refuseWith(c, '请先完成实名认证')
      if (!String(content ?? '').trim()) return refuseWith(c, '请输入留言内容')
      write(seek, company.company_id, String(content))
      return ok(c)
    })
  })
  app.get('/purchase/reply/bybuyer/:message', (c) => ok(c, messageOf(c.req.param('message'))?.list ?? []))
  app.post('/purchase/buyer/reply/:message', async (c) => {
    const { content } = await requestFieldsOf(c)
    return withSignedIn(c, world, ({ user }) => {
      const message = messageOf(c.req.param('message'))
      const seek = trade().seeks.find(({ id }) => message && trade().messages.get(id)?.includes(message))
      if (!message || seek?.uid !== user.id) return refuseWith(c, '只有求购方可以回复')
      if (!String(content ?? '').trim()) return refuseWith(c, '请输入留言内容')
      message.list.push({ id: world.newId(), content: String(content), ltm_create: world.now() })
      return ok(c)
    })
  })
  app.post('/purchase/report/reply/:message/:type', (c) =>
    withSignedIn(c, world, () => (messageOf(c.req.param('message')) ? ok(c) : refuseWith(c, '留言不存在'))),
  )
}
