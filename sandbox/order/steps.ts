import type { Context, Hono } from 'hono'
import { isCancelling, isShipped, makeStateCheck, mayShip, type Side } from '../../src/trade/order/state'
import {
  automaticActions,
  changeState,
  isPaying,
  penalizeSeller,
  scheduleAutomaticAction,
} from '../world/order_transitions'
import type { Trade } from '../world/orders'
import { photosOf } from '../world/photos'
import { ok, refuseWith, requestFieldsOf, type World } from '../world/world'
import { withTrade } from './orders'

/**
 * Returns a function that handles a request for one step of an order, such as shipping. `who`: the side that may take
 * this step. `from`: checks whether the order's state allows it. `run` takes the step, or returns an error message.
 */
export const stepRunner =
  (world: World) =>
  (
    c: Context,
    who: Side,
    from: ReturnType<typeof makeStateCheck>,
    run: (trade: Trade) => string | void,
    id?: unknown,
  ) =>
    withTrade(
      c,
      world,
      (trade, side) => {
        const allowed = side === who && from(trade.order)
        const why = allowed ? run(trade) : '订单状态已改变，请刷新后再试'
        return why ? refuseWith(c, why) : ok(c)
      },
      id,
    )

/** Routes for the steps of an order, such as cancelling, shipping, confirming receipt and asking for a return. */
export function orderStepRoutes(app: Hono, world: World): void {
  const step = stepRunner(world)

  // ---- Steps of the buyer ----

  app.post('/icorder/apply/cacel/:id', (c) =>
    step(c, 'buyer', makeStateCheck('unpaid', 'agreed', 'paid'), (trade) => {
      if (isPaying(world, trade)) return '银行正在处理付款，请稍后再试'
      changeState(world, trade, mayShip(trade.order) ? 'cancelling' : 'cancelledByBuyer')
    }),
  )
  app.get('/icorder/remind/delivery/:id/2', (c) =>
    step(c, 'buyer', mayShip, (trade) => {
      trade.unread = true
      scheduleAutomaticAction(world, trade)
    }),
  )
  app.post('/icorder/receive/:id', (c) =>
    step(c, 'buyer', makeStateCheck('shipped', 'returnAsked', 'disputedBySeller'), (trade) => {
      const disputed = makeStateCheck('disputedBySeller')(trade.order) ? trade.disputes.at(-1) : undefined
      if (disputed?.type === 3) return '货物已退回，无法确认收货'
      if (disputed) disputed.result = '买家已取消退货'
      changeState(world, trade, 'received')
    }),
  )
  app.post('/icorder/apply/return/:id', (c) =>
    step(c, 'buyer', isShipped, (trade) => {
      const reason = c.req.query('reason')
      if (!reason) return '请输入退货理由'
      if (!trade.pictures.some(({ p_group }) => p_group === 17)) return '请至少上传一张凭证照片'
      trade.order.reason_return = reason
      changeState(world, trade, 'returnAsked')
    }),
  )
  app.post('/icorder/delay/receive', async (c) => {
    const { id_order, delay_days } = await requestFieldsOf(c)
    const days = Number(delay_days)
    return step(
      c,
      'buyer',
      isShipped,
      (trade) => {
        if (trade.order.delay_days) return '收货时间只能延长一次'
        if (![3, 5, 7].includes(days)) return '只能延长3天、5天或7天'
        trade.order.delay_days = days
      },
      id_order,
    )
  })

  // ---- Steps of the seller ----

  app.post('/icorder/cancel/:id', (c) =>
    step(c, 'seller', makeStateCheck('paid', 'cancelling'), (trade) => {
      const { flag_aboveq, id_division, details } = trade.order
      const excused = flag_aboveq || details.some(({ id_addr }) => id_addr !== id_division)
      if (!excused) penalizeSeller(world, trade, 0.5)
      changeState(world, trade, 'cancelledBySeller')
    }),
  )
  app.post('/icorder/agree/cancel/:id', (c) =>
    step(c, 'seller', isCancelling, (trade) => changeState(world, trade, 'cancelledByBuyer')),
  )
  app.post('/icorder/send/goods', async (c) => {
    const { id_order } = await requestFieldsOf(c)
    return step(c, 'seller', makeStateCheck('paid', 'cancelling'), (trade) => ship(world, trade), id_order)
  })
  app.post('/icorder/apply/money', async (c) => {
    const { id_order } = await requestFieldsOf(c)
    return step(c, 'seller', makeStateCheck('received'), askMoney, id_order)
  })
  const askMoney = (trade: Trade) => {
    const here = trade.log.at(-1)
    world.after(4_000, () => trade.log.at(-1) === here && changeState(world, trade, 'finished'))
  }

  const actions = world.data(automaticActions)
  actions.set('paid', ['seller', shipWithPhotos])
  actions.set('cancelling', ['seller', (_, trade) => changeState(world, trade, 'cancelledByBuyer')])
  actions.set('shipped', ['buyer', receiveOrReturn])
  // The seller must request his money only if the buyer paid by bank transfer. Other orders are paid out automatically.
  actions.set('received', ['seller', (_, trade) => trade.order.type_pay === 1 && askMoney(trade)])
}

/**
 * Acts for a buyer who isn't using the app: accepts every second delivery, and returns the others, as if their goods
 * were too old.
 */
function receiveOrReturn(world: World, trade: Trade): void {
  const received = world.data(deliveries)
  if (++received.count % 2) return changeState(world, trade, 'received')
  trade.pictures.push(...photosOf(world, trade, [17], ['label'], true))
  trade.order.reason_return = '部分货物是 2019 年的旧批次，申请整批退回'
  changeState(world, trade, 'returnAsked')
}
const deliveries = () => ({ count: 0 })

/**
 * Returns an error message if photos that prove a shipment are missing. Required are photos of the waybill (picture
 * group `first`) and photos in at least two of the five groups after it.
 */
export function missingProof({ pictures }: Trade, first: number): string | void {
  const groups = new Set(pictures.map(({ p_group }) => p_group).filter((group) => group >= first && group < first + 6))
  if (!groups.has(first)) return '请上传物流凭证'
  if (groups.size < 3) return '请至少上传三个类目图片'
}

const ship = (world: World, trade: Trade): string | void =>
  missingProof(trade, 1) ?? changeState(world, trade, 'shipped')

function shipWithPhotos(world: World, trade: Trade): void {
  trade.pictures = photosOf(world, trade, [1, 2, 3, 4])
  ship(world, trade)
}
