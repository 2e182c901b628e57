import type { Hono } from 'hono'
import { isTransferPending } from '../../src/trade/order/state'
import { sideOf, trades } from '../world/orders'
import { ok, type World } from '../world/world'

/** What waits for a seller at his orders, counted; and whether he may see them. */
export function todoRoutes(app: Hono, world: World): void {
  app.get('/icorder/count/matched', (c) => {
    const person = world.personOf(c)
    const matched = world
      .data(trades)
      .filter((trade) => isTransferPending(trade.order) && person && sideOf(trade, person) === 'seller')
    return ok(c, matched.length)
  })
  app.get('/ic/list', (c) =>
    world.personOf(c)?.roles.includes(9)
      ? ok(c, [])
      : c.json({ response_status: 'NO_ROLE', message: '您没有权限查看' }),
  )
}
