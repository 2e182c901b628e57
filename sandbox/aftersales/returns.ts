import type { Hono } from 'hono'
import { isReturnAgreed, isReturnAsked, isReturnSent } from '../../src/trade/order/state'
import { withTrade } from '../order/orders'
import { missingProof, stepRunner } from '../order/steps'
import { complain } from '../world/disputes'
import { automaticActions, changeState, finishReturn } from '../world/order_transitions'
import type { Trade } from '../world/orders'
import { photosOf } from '../world/photos'
import { ok, type World } from '../world/world'

/**
 * Adds the routes for returning goods: the seller agrees, the buyer ships, the seller confirms receipt, and the buyer
 * is refunded.
 */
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
  /**
   * Sends the state of a refund by bank transfer (`state_payment`). 2: on its way, 3: arrived. Until the refund begins,
   * the response has no `data`.
   */
  app.get('/icorder/bank/payment/:id', (c) =>
    withTrade(c, world, ({ order: { state_payment } }) => ok(c, state_payment ? { state_payment } : undefined)),
  )

  const actions = world.data(automaticActions)
  actions.set('returnAsked', ['seller', agreeOrRefuse])
  actions.set('returnAgreed', [
    'buyer',
    (world, trade) => {
      trade.pictures.push(...photosOf(world, trade, [11, 12, 13, 14]))
      changeState(world, trade, 'returnSent')
    },
  ])
  actions.set('returnSent', ['seller', finishReturn])
}

/**
 * Responds to a return request on behalf of an inactive seller. It alternates between agreeing and opening a dispute,
 * so that testers see both.
 */
function agreeOrRefuse(world: World, trade: Trade): void {
  const counter = world.data(requests)
  if (++counter.count % 2) return changeState(world, trade, 'returnAgreed')
  trade.pictures.push(...photosOf(world, trade, [21], ['label']))
  complain(world, trade, 2, '发货前已逐盘核对，标签批号与订单一致，不同意退货')
}
const requests = () => ({ count: 0 })
