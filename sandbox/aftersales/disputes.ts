import type { Context, Hono } from 'hono'
import type { Dispute } from '../../src/trade/order/record'
import { type isDisputed, isInState, legacyState, type Side, type StateName } from '../../src/trade/order/state'
import { withTrade } from '../order/orders'
import { stepRunner } from '../order/steps'
import { complain, withdraw } from '../world/disputes'
import { ok, requestFieldsOf, type World } from '../world/world'

/** Order state in which each type of dispute can be opened: 1 by the buyer, 2 and 3 by the seller. */
const START_STATES: Record<Dispute['type'], StateName> = { 1: 'shipped', 2: 'returnAsked', 3: 'returnSent' }

/** Disputes between buyer and seller: opening and withdrawing them, and the platform's decision. */
export function disputeRoutes(app: Hono, world: World): void {
  const step = stepRunner(world)

  const openDispute = (c: Context, who: Side, type: Dispute['type'], { id_order, detail }: Record<string, unknown>) =>
    step(
      c,
      who,
      isInState(START_STATES[type]),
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
  /** If there is no dispute, the response has no `data`, rather than an empty list. */
  app.get('/icorder/dispute/get/saler/:id', (c) =>
    withTrade(c, world, ({ disputes }) => {
      const own = disputes.filter(({ type }) => type !== 1)
      return ok(c, own.length ? own : undefined)
    }),
  )
  app.get('/icorder/arbition/result/:id', (c) => withTrade(c, world, ({ ruling }) => ok(c, ruling)))

  /** Returns whether the buyer has an open dispute. Some orders have the legacy number of that state. */
  const hasBuyerDispute: typeof isDisputed = (order) =>
    isInState('disputedByBuyer')(order) || legacyState(order) === 'disputed'
  app.post('/icorder/cancel/dispute/:id', (c) =>
    step(c, 'buyer', hasBuyerDispute, (trade) => withdraw(world, trade, '买家已撤销争议')),
  )
  app.post('/icorder/cancel/dispute/saller/:id', (c) =>
    step(c, 'seller', isInState('disputedBySeller'), (trade) => withdraw(world, trade, '卖家已撤销争议')),
  )
}
