import type { Hono } from 'hono'
import { isReturnAgreed, isReturnAsked, isReturnSent } from '../../src/trade/order/state'
import { withTrade } from '../order/orders'
import { missingProof, stepRunner } from '../order/steps'
import { complain } from '../world/disputes'
import { automaticActions, changeState, finishReturn } from '../world/order_transitions'
import type { Trade } from '../world/orders'
import { photosOf } from '../world/photos'
import { ok, type World } from '../world/world'

/** What becomes of an order whose goods the buyer wants to return. */
export function goodsReturnRoutes(app: Hono, world: World): void {
  const step = stepRunner(world)

  app.post('/icorder/agree/return/:id', (c) =>
    step(c, 'seller', isReturnAsked, (trade) => changeState(world, trade, 'returnAgreed')),
  )
  app.post('/icorder/send/return/:id', (c) =>
    step(c, 'buyer', isReturnAgreed, (trade) => missingProof(trade, 11) ?? changeState(world, trade, 'returnSent')),
  )
  app.post('/icorder/receive/return/:id', (c) =>
    step(c, 'seller', isReturnSent, (trade) => {
      if (trade.order.state_payment) return '已确认收货，平台正在退款'
      finishReturn(world, trade)
    }),
  )
  /** Where the money of a transfer stands on its way back. */
  app.get('/icorder/bank/payment/:id', (c) =>
    withTrade(c, world, ({ order: { state_payment } }) => ok(c, state_payment ? { state_payment } : undefined)),
  )

  const plays = world.data(automaticActions)
  plays.set('returnAsked', ['seller', agreeOrRefuse])
  plays.set('returnAgreed', [
    'buyer',
    (world, trade) => {
      trade.pictures.push(...photosOf(world, trade, [11, 12, 13, 14]))
      changeState(world, trade, 'returnSent')
    },
  ])
  plays.set('returnSent', ['seller', finishReturn])
}

/** Every second return is one that the absent seller does not agree to. */
function agreeOrRefuse(world: World, trade: Trade): void {
  const asked = world.data(requests)
  if (++asked.count % 2) return changeState(world, trade, 'returnAgreed')
  trade.pictures.push(...photosOf(world, trade, [21], ['label']))
  complain(world, trade, 2, '发货前已逐盘核对，标签批号与订单一致，不同意退货')
}
const requests = () => ({ count: 0 })
