import type { Context, Hono } from 'hono'
import { market } from '../world/market'
import { ok, type World } from '../world/world'

/** How much waits to be read, by person. */
const news = () =>
  new Map<number | undefined, { messages: number; quotations: number; enquiries: number }>([
    [5101, { messages: 3, quotations: 2, enquiries: 0 }],
    [5102, { messages: 5, quotations: 0, enquiries: 4 }],
  ])

export function personal(app: Hono, world: World): void {
  const newsFor = (c: Context) => world.part(news).get(world.who(c)?.user.id)

  app.get('/icshop/info', (c) => {
    const company = world.who(c)?.company
    if (!company) return c.json({ response_status: 'NO_ROLE', message: '请先完成实名认证' })
    return ok(c, world.part(market).stores.get(company.company_id) ?? null)
  })
  app.get('/biz/msg/count', (c) => ok(c, newsFor(c)?.messages ?? 0))
  app.get('/get/quotation/count/new', (c) => ok(c, newsFor(c)?.quotations ?? 0))
  app.get('/enquiry/count/new', (c) => ok(c, newsFor(c)?.enquiries ?? 0))
  app.get('/purchase/reply/unread/list', (c) => ok(c, []))
}
