import type { Context, Hono } from 'hono'
import { isUnpaid, mayDelete, orderState, type Side } from '../../src/trade/order/state'
import { seedOrders } from '../world/first_orders'
import { changeState, isPaying, STEP_TIME_LIMITS } from '../world/order_transitions'
import { sideOf, type Trade, tradeOf, trades } from '../world/orders'
import { outsideBuyers } from '../world/outside_buyers'
import { holderOf } from '../world/purses'
import { ok, refuseWith, withSignedIn, type World } from '../world/world'

/** Calls `run` with an order if the signed-in user is its buyer or seller. */
export const withTrade = (
  c: Context,
  world: World,
  run: (trade: Trade, side: Side) => Response,
  id: unknown = c.req.param('id'),
): Response =>
  withSignedIn(c, world, (person) => {
    const trade = tradeOf(world, id)
    const side = trade && sideOf(trade, person)
    return side ? run(trade!, side) : refuseWith(c, '订单不存在')
  })

/** Routes for loading orders, deleting an order from the buyer's or seller's list, and marking orders as read. */
export function orderRoutes(app: Hono, world: World): void {
  seedOrders(world)

  app.get('/icorder/page/:side{buyer|saler}', (c) =>
    withSignedIn(c, world, (person) => {
      const side = c.req.param('side') === 'buyer' ? 'buyer' : 'seller'
      const { state, state_main, bargain, page = 1, size = 6 } = c.req.query()
      /**
       * Returns the name of a state as this side sees it. Several states can have the same name. The list treats them
       * as one state, so the filter compares names.
       */
      const nameOf = (code: number) => orderState(side, code)
      const list = world
        .data(trades)
        .filter((trade) => sideOf(trade, person) === side && !trade.deleted.includes(side))
        .map(({ order }) => order)
        .filter((order) => !Number(state) || nameOf(order.state_order) === nameOf(Number(state)))
        .filter((order) => !Number(state_main) || order.state_main === Number(state_main))
        .filter((order) => !Number(bargain) || order.bargain === Number(bargain))
      const from = (Number(page) - 1) * Number(size)
      return ok(c, { list: list.slice(from, from + Number(size)), pageSize: Number(size), totalCount: list.length })
    }),
  )
  app.get('/icorder/buyer/:id', (c) =>
    withTrade(c, world, ({ order }, side) => (side === 'buyer' ? ok(c, order) : refuseWith(c, '订单不存在'))),
  )
  app.get('/icorder/saler/:id', (c) =>
    withTrade(c, world, ({ order }, side) => (side === 'seller' ? ok(c, order) : refuseWith(c, '订单不存在'))),
  )
  app.get('/icorder/:id', (c) => withTrade(c, world, ({ order }) => ok(c, order)))
  app.get('/icorder/log/:id/:state', (c) =>
    withTrade(c, world, ({ log }) =>
      ok(c, log.findLast(({ state_order }) => state_order === Number(c.req.param('state'))) ?? null),
    ),
  )
  /** The response is a list, although an order has at most one counter-offer. */
  app.get('/icorder/bargains/:id', (c) => withTrade(c, world, ({ bargain }) => ok(c, bargain ? [bargain] : [])))
  app.get('/icorder/task/times', (c) => ok(c, STEP_TIME_LIMITS))

  app.post('/icorder/delete/:id', (c) =>
    withTrade(c, world, (trade, side) => {
      if (!mayDelete(side, trade.order.state_order)) return refuseWith(c, '该状态不能删除')
      if (isPaying(world, trade)) return refuseWith(c, '银行正在处理付款，请稍后再试')
      // Deleting an unpaid order also cancels it, because the buyer could no longer find the order to pay it.
      if (isUnpaid(trade.order)) changeState(world, trade, 'cancelledByBuyer')
      trade.deleted.push(side)
      return ok(c)
    }),
  )

  app.get('/icorder/read/1/saler', (c) =>
    withSignedIn(c, world, (person) =>
      ok(
        c,
        world
          .data(trades)
          .filter((trade) => trade.unread && sideOf(trade, person) === 'seller')
          .map(({ order: { id_order, state_order, state_main } }) => ({ id_order, state_order, state_main })),
      ),
    ),
  )
  app.post('/icorder/read/:id', (c) =>
    withTrade(c, world, (trade) => {
      trade.unread = false
      return ok(c)
    }),
  )

  /** Returns the company's bank account, to which the platform sends the money of orders that were paid by transfer. */
  app.get('/company/account', (c) =>
    withSignedIn(c, world, ({ company }) =>
      ok(
        c,
        company && {
          name_account: company.company_name,
          num_account: `4403${company.company_id}0000${company.company_id * 7}`,
          name_bank: '招商银行深圳科技园支行',
        },
      ),
    ),
  )
  /** Returns the name and phone number of an order's buyer or seller: a company, or a user without a company. */
  app.get('/icbuyersaler/info/:id', (c) =>
    withSignedIn(c, world, () => {
      const id = Number(c.req.param('id'))
      const person = world.people.find((known) => holderOf(known) === id) ?? world.data(outsideBuyers).get(id)
      const company_name = world.companies.get(id)?.company_name ?? person?.user.uname
      if (company_name === undefined) return refuseWith(c, '公司不存在')
      return ok(c, { id, company_name, phone: person?.user.uphone ?? `1380000${id}` })
    }),
  )
}
