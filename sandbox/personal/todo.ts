import type { Hono } from 'hono'
import { isPaymentMatching } from '../../src/trade/order/state'
import { sideOf, trades } from '../world/orders'
import { ok, type World } from '../world/world'

/**
 * Routes for the to-do list: the number of a seller's orders whose payment the platform is still checking, and whether
 * the user may open the list of his listings.
 */
export function todoRoutes(app: Hono, world: World): void {
  app.get('/icorder/count/matched', (c) => {
    const person = world.personOf(c)
    const matched = world
      .data(trades)
      .filter((trade) => isPaymentMatching(trade.order) && person && sideOf(trade, person) === 'seller')
    return ok(c, matched.length)
  })
  app.get('/ic/list', (c) =>
    world.personOf(c)?.roles.includes(9)
      ? ok(c, [])
      : c.json({ response_status: 'NO_ROLE', message: '您没有权限查看' }),
  )
}
