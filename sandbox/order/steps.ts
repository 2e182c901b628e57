import type { Context, Hono } from 'hono'
import type { Side } from '../../src/order/state'
import { absent, isPaying, letTimeRun, move, punish } from '../world/order_moves'
import type { Trade } from '../world/orders'
import { fieldsOf, no, ok, type World } from '../world/world'
import { withTrade } from './orders'

/** What buyer and seller do with a paid order until its goods have been received, and with one that is not paid yet. */
export function orderSteps(app: Hono, world: World): void {
  /** A step that one side may take in some states. What `run` answers says why not. */
  const step = (c: Context, who: Side, from: number[], run: (trade: Trade) => string | void, id?: unknown) =>
    withTrade(
      c,
      world,
      (trade, side) => {
        const allowed = side === who && from.includes(trade.order.state_order)
        const why = allowed ? run(trade) : '订单状态已改变，请刷新后再试'
        return why ? no(c, why) : ok(c)
      },
      id,
    )

  // ---- The buyer ----

  app.post('/icorder/apply/cacel/:id', (c) =>
    step(c, 'buyer', [1, 22, 3], (trade) => {
      if (isPaying(world, trade)) return '银行正在处理付款，请稍后再试'
      move(world, trade, trade.order.state_order === 3 ? 11 : -1)
    }),
  )
  app.get('/icorder/remind/delivery/:id/2', (c) => step(c, 'buyer', [3], (trade) => void (trade.unread = true)))
  app.post('/icorder/receive/:id', (c) => step(c, 'buyer', [4, 32, 36], (trade) => move(world, trade, 5)))
  /** Who takes his complaint back has received what he ordered. */
  app.post('/icorder/cancel/dispute/:id', (c) =>
    step(c, 'buyer', [31, 41], (trade) => {
      trade.disputes.findLast(({ type }) => type === 1)!.result = '买家已撤销争议'
      move(world, trade, 5)
    }),
  )
  app.post('/icorder/apply/return/:id', (c) =>
    step(c, 'buyer', [4], (trade) => {
      const reason = c.req.query('reason')
      if (!reason) return '请输入退货理由'
      if (!trade.pictures.some(({ p_group }) => p_group === 17)) return '请至少上传一张凭证照片'
      trade.order.reason_return = reason
      move(world, trade, 32)
    }),
  )
  app.post('/icorder/delay/receive', async (c) => {
    const { id_order, delay_days } = await fieldsOf(c)
    const days = Number(delay_days)
    return step(
      c,
      'buyer',
      [4],
      (trade) => {
        if (trade.order.delay_days) return '收货时间只能延长一次'
        if (![3, 5, 7].includes(days)) return '只能延长3天、5天或7天'
        trade.order.delay_days = days
        letTimeRun(world, trade)
      },
      id_order,
    )
  })

  // ---- The seller ----

  app.post('/icorder/cancel/:id', (c) =>
    step(c, 'seller', [3, 11], (trade) => {
      const { flag_aboveq, id_division, details } = trade.order
      const excused = flag_aboveq || details.some(({ id_addr }) => id_addr !== id_division)
      if (!excused) punish(world, trade, 0.5)
      move(world, trade, -2)
    }),
  )
  app.post('/icorder/agree/cancel/:id', (c) => step(c, 'seller', [11], (trade) => move(world, trade, -1)))
  app.post('/icorder/send/goods', async (c) => {
    const { id_order } = await fieldsOf(c)
    return step(c, 'seller', [3, 11], (trade) => ship(world, trade), id_order)
  })
  app.post('/icorder/apply/money', async (c) => {
    const { id_order } = await fieldsOf(c)
    const settle = (trade: Trade) => {
      const here = trade.log.at(-1)
      world.after(4_000, () => trade.log.at(-1) === here && move(world, trade, 6))
    }
    return step(c, 'seller', [5], settle, id_order)
  })

  const plays = world.part(absent)
  plays.set(3, ['seller', shipAnyhow])
  plays.set(11, ['seller', (_, trade) => move(world, trade, -1)])
  plays.set(4, ['buyer', (_, trade) => move(world, trade, 5)])
}

/** The photos are the proof: of the waybill, and of two more things at least. */
function ship(world: World, trade: Trade): string | void {
  const groups = new Set(trade.pictures.map(({ p_group }) => p_group).filter((group) => group >= 1 && group <= 6))
  if (!groups.has(1)) return '请上传物流凭证'
  if (groups.size < 3) return '请至少上传三个类目图片'
  move(world, trade, 4)
}

function shipAnyhow(world: World, trade: Trade): void {
  const names = ['bill', 'pack', 'label', 'chip']
  trade.pictures = names.map((name, n) => ({ p_group: n + 1, p_index: 1, url_pic: `/app/orders/${name}.png` }))
  ship(world, trade)
}
