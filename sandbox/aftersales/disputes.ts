import type { Context, Hono } from 'hono'
import type { Dispute } from '../../src/trade/order/record'
import { type isDisputed, isInState, legacyState, type Side, type StateName } from '../../src/trade/order/state'
import { withTrade } from '../order/orders'
import { stepRunner } from '../order/steps'
import { complain, withdraw } from '../world/disputes'
import { ok, requestFieldsOf, type World } from '../world/world'

/** From which state each kind of dispute begins. */
const BEGINS: Record<Dispute['type'], StateName> = { 1: 'shipped', 2: 'returnAsked', 3: 'returnSent' }

/** What one side has against the other, and what the platform makes of it. */
export function disputeRoutes(app: Hono, world: World): void {
  const step = stepRunner(world)

  const file = (c: Context, who: Side, type: Dispute['type'], { id_order, detail }: Record<string, unknown>) =>
    step(
      c,
      who,
      isInState(BEGINS[type]),
      (trade) => {
        if (!detail || String(detail).length > 100) return '请填写争议内容'
        if (!trade.pictures.some(({ p_group }) => p_group === 19 + type)) return '请上传争议图片'
        if (trade.order.state_payment) return '平台正在退款，无法发起争议'
        complain(world, trade, type, String(detail))
      },
      id_order,
    )
  app.post('/icorder/dispute', async (c) => file(c, 'buyer', 1, await requestFieldsOf(c)))
  app.post('/icorder/saler/dispute', async (c) => {
    const fields = await requestFieldsOf(c)
    return file(c, 'seller', Number(fields.type) === 3 ? 3 : 2, fields)
  })

  app.get('/icorder/dispute/list/:id', (c) => withTrade(c, world, ({ disputes }) => ok(c, disputes)))
  /** One record, or none. */
  app.get('/icorder/dispute/get/:id', (c) =>
    withTrade(c, world, ({ disputes }) => ok(c, disputes.findLast(({ type }) => type === 1) ?? null)),
  )
  /** A list, or none. */
  app.get('/icorder/dispute/get/saler/:id', (c) =>
    withTrade(c, world, ({ disputes }) => {
      const own = disputes.filter(({ type }) => type !== 1)
      return ok(c, own.length ? own : undefined)
    }),
  )
  app.get('/icorder/arbition/result/:id', (c) => withTrade(c, world, ({ ruling }) => ok(c, ruling)))

  /** Who takes his complaint back has received what he ordered. */
  const complained: typeof isDisputed = (order) =>
    isInState('disputedByBuyer')(order) || legacyState(order) === 'disputed'
  app.post('/icorder/cancel/dispute/:id', (c) =>
    step(c, 'buyer', complained, (trade) => withdraw(world, trade, '买家已撤销争议')),
  )
  app.post('/icorder/cancel/dispute/saller/:id', (c) =>
    step(c, 'seller', isInState('disputedBySeller'), (trade) => withdraw(world, trade, '卖家已撤销争议')),
  )
}
