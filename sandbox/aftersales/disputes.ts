import type { Context, Hono } from 'hono'
import type { Dispute } from '../../src/trade/order/record'
import { type isDisputed, legacyState, makeStateCheck, type Side, type StateName } from '../../src/trade/order/state'
import { withTrade } from '../order/orders'
import { stepRunner } from '../order/steps'
import { complain, withdraw } from '../world/disputes'
import { ok, requestFieldsOf, type World } from '../world/world'

/**
 * The order state in which a dispute can be opened, keyed by the type of the dispute. 1: opened by the buyer. 2 and 3:
 * opened by the seller.
 */
const START_STATES: Record<Dispute['type'], StateName> = { 1: 'shipped', 2: 'returnAsked', 3: 'returnSent' }

/** Adds the routes for disputes between buyer and seller, and for the platform's decision on a dispute. */
export function disputeRoutes(app: Hono, world: World): void {
  const step = stepRunner(world)

  const openDispute = (c: Context, who: Side, type: Dispute['type'], { id_order, detail }: Record<string, unknown>) =>
    step(
      c,
      who,
      makeStateCheck(START_STATES[type]),
      (trade) => {
        if (!detail || String(detail).length > 100) return '请填写争议内容'
        if (!trade.pictures.some(({ p_group }) => p_group === 19 + type)) return '请上传争议图片'
        if (trade.order.state_payment) return '平台正在退款，无法发起争议'
        complain(world, trade, type, String(detail))
      },
      id_order,
    )
  app.post('/icorder/dispute', async (c) => openDispute(c, 'buyer', 1, await requestFieldsOf(c)))
  app.post('/icorder/saler/dispute', async (c) => {
    const fields = await requestFieldsOf(c)
    return openDispute(c, 'seller', Number(fields.type) === 3 ? 3 : 2, fields)
  })

  app.get('/icorder/dispute/list/:id', (c) => withTrade(c, world, ({ disputes }) => ok(c, disputes)))
  app.get('/icorder/dispute/get/:id', (c) =>
    withTrade(c, world, ({ disputes }) => ok(c, disputes.findLast(({ type }) => type === 1) ?? null)),
  )
  /**
   * Sends the disputes that the seller has opened. If there are none, the response has no `data`, not even an empty
   * list.
   */
  app.get('/icorder/dispute/get/saler/:id', (c) =>
    withTrade(c, world, ({ disputes }) => {
      const own = disputes.filter(({ type }) => type !== 1)
      return ok(c, own.length ? own : undefined)
    }),
  )
  app.get('/icorder/arbition/result/:id', (c) => withTrade(c, world, ({ ruling }) => ok(c, ruling)))

  /**
   * Returns whether the buyer has an open dispute. This state has two numbers: some orders still have the legacy one.
   */
  const hasBuyerDispute: typeof isDisputed = (order) =>
    makeStateCheck('disputedByBuyer')(order) || legacyState(order) === 'disputed'
  app.post('/icorder/cancel/dispute/:id', (c) =>
    step(c, 'buyer', hasBuyerDispute, (trade) => withdraw(world, trade, '买家已撤销争议')),
  )
  app.post('/icorder/cancel/dispute/saller/:id', (c) =>
    step(c, 'seller', makeStateCheck('disputedBySeller'), (trade) => withdraw(world, trade, '卖家已撤销争议')),
  )
}
