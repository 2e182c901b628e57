import type { Context, Hono } from 'hono'
import { market } from '../world/market'
import { ok, type World } from '../world/world'

/** How much waits to be read, by person. */
const news = () =>
  new Map<number | undefined, number>([
    [5101, 3],
    [5102, 5],
  ])

export function personal(app: Hono, world: World): void {
  const newsFor = (c: Context) => world.part(news).get(world.who(c)?.user.id)

  app.get('/icshop/info', (c) => {
    const company = world.who(c)?.company
    if (!company) return c.json({ response_status: 'NO_ROLE', message: '请先完成实名认证' })
    return ok(c, world.part(market).stores.get(company.company_id) ?? null)
  })
  app.get('/biz/msg/count', (c) => ok(c, newsFor(c) ?? 0))
  app.get('/purchase/reply/unread/list', (c) => ok(c, []))
}
