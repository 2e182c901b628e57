/*
 * Lets a seller answer a counter-offer with a price and a quantity, and registers `answerProposal`
 * as the seller's automatic action for `proposed`.
 */
import type { Hono } from 'hono'
import type { OrderLine } from '../../src/trade/order/record'
import { withTrade } from '../order/orders'
import { agree, answerProposal } from '../world/bargains'
import { automaticActions } from '../world/order_transitions'
import { ok, refuseWith, type World } from '../world/world'

/** Adds the route for the seller's answer to a counter-offer. The other routes for orders are in `sandbox/order/`. */
export function bargainRoutes(app: Hono, world: World): void {
  app.post('/icsaller/bargain', async (c) => {
    const { id_order, details } = await c.req.json<{ id_order: string; details: Partial<OrderLine>[] }>()
    return withTrade(
      c,
      world,
      (trade, side) => {
        // Reads just the first line of `details`. An empty list makes both numbers `NaN`.
        const [line] = details
        // `agree` returns a reason for refusing, or nothing if it succeeded.
        const why = side === 'seller' ? agree(world, trade, Number(line?.price), Number(line?.quantity)) : '没有权限'
        return why ? refuseWith(c, why) : ok(c)
      },
      id_order,
    )
  })
  world.data(automaticActions).set('proposed', ['seller', answerProposal])
}
