import type { Context, Hono } from 'hono'
import type { ListedOrder } from '../../src/auction/order/record'
import type { ConsultingFee } from '../../src/trade/payment/api'
import { addBill } from '../world/bills'
import { notify } from '../world/notices'
import { ok, type Person, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'
import { closeDeposit } from './deposits'
import { type KeptLot, mainPictureOf } from './lots'
import { auctionOrders, deadlineOf, FORFEITS, type KeptOrder, newOrder, rivalNames } from './order_data'
import { bookFee } from './payments'

type Side = 'buyer' | 'seller'
const COMPANY = { buyer: 'id_company_buyer', seller: 'id_company_sales' } as const

const REASONS = ['价格高于市场行情', '项目取消，不再需要', '看货后与描述不符', '无法按时提货', '其他原因']

/**
 * The next step of an order, keyed by the order's state. `side` must act; then the order gets the state `next`. If the
 * deadline passes first, it gets the state `late`.
 */
const STEPS: Record<number, { side: Side; next: number; late: number } | undefined> = {
  1: { side: 'buyer', next: 2, late: 13 },
  2: { side: 'buyer', next: 3, late: 14 },
  3: { side: 'seller', next: 4, late: 4 },
}

/**
 * Messages that are sent when an order gets a new state, keyed by this state: recipient, message type, title and text.
 */
const NEWS: Record<number, [to: Side, type_msg: number, title: string, text: string] | undefined> = {
  1: ['buyer', 20, '竞买成功', '请在期限内支付咨询费并确认竞买商品'],
  2: ['buyer', 21, '竞买商品已确认', '请联系卖家付款并收货'],
  3: ['seller', 22, '买家已支付并收货', '请核对货款并确认收款'],
  4: ['buyer', 2002, '竞买交易完成', '卖家已确认收款，保证金将原路退还'],
  6: ['buyer', 2002, '卖家发起争议', '平台将介入处理，请留意客服电话'],
  7: ['buyer', 2001, '争议处理完成', '判定买家责任，保证金已扣除'],
  8: ['buyer', 2002, '争议处理完成', '判定卖家责任，保证金将原路退还'],
  12: ['buyer', 2002, '协商一致，取消竞买', '保证金将原路退还'],
  13: ['buyer', 2001, '超时未确认竞买商品', '交易已关闭，保证金已扣除'],
  14: ['buyer', 2001, '超时未确认收货', '交易已关闭，保证金已扣除'],
}

/** Creates the order when an auction has ended with a winner. */
export function sell(world: World, lot: KeptLot): void {
  const order = newOrder(world, lot, 1, world.now())
  world.data(auctionOrders).set(order.id_order, order)
  move(world, order, 1)
}

function move(world: World, order: KeptOrder, state_flow: number, comment_flow = ''): void {
  Object.assign(order, { state_flow, comment_flow, ltm_expired_at: deadlineOf(state_flow, world.now()) })
  const news = NEWS[state_flow]
  if (news) {
    const [to, type_msg, content_msg, text] = news
    notify(world, Number(order[COMPANY[to]]), { type_msg, id_ref: order.id_order, content_msg, text })
  }
  const lost = FORFEITS.includes(state_flow)
  if (lost || [4, 8, 12].includes(state_flow)) closeDeposit(world, order.lot, Number(order.id_company_buyer), lost)
  awaitDeadline(world, order)

  const step = STEPS[state_flow]
  if (!step) return
  const since = order.ltm_expired_at
  const [buyer, seller] = [Number(order.id_company_buyer), Number(order.id_company_sales)]
  const [holder, other] = step.side === 'buyer' ? [buyer, seller] : [seller, buyer]
  const open = () => order.state_flow === state_flow && order.ltm_expired_at === since
  world.actWhenInactive(holder, other, 8_000, open, () => move(world, order, step.next))
}

/** Changes an order's state when its deadline passes: ends the order if a step was missed, or decides its dispute. */
function awaitDeadline(world: World, order: KeptOrder): void {
  const { state_flow, ltm_expired_at } = order
  const late = [5, 6].includes(state_flow) ? [7, 8, 12][order.id_order % 3] : STEPS[state_flow]?.late
  if (!late) return
  world.after(ltm_expired_at - world.now(), () => {
    if (order.state_flow === state_flow && order.ltm_expired_at === ltm_expired_at) move(world, order, late)
  })
}

/**
 * Requests that change the state of an order: path, side that may send the request, states in which it is allowed, and
 * new state.
 */
const ACTIONS: [path: string, side: Side, from: number[], to: number][] = [
  ['/buyers/order/confirm', 'buyer', [1], 2],
  ['/buyers/order/giveup', 'buyer', [1, 2], 10],
  ['/buyers/order/deal/done', 'buyer', [2], 3],
  ['/buyers/feedback/order', 'buyer', [2], 5],
  ['/buyers/order/:id/confirm', 'buyer', [5], 2],
  ['/saler/order/deal/done', 'seller', [3], 4],
  ['/saler/feedback/order', 'seller', [3], 6],
  ['/saler/cancelfeedback/order', 'seller', [6], 3],
]

/**
 * Adds the routes for the orders of auctions: details, actions of buyer and seller, the consulting fee, the other
 * side's name, and lists.
 */
export function auctionOrderRoutes(app: Hono, world: World): void {
  for (const order of world.data(auctionOrders).values()) awaitDeadline(world, order)

  const sideOf = (order: KeptOrder, { company }: Person): Side | undefined =>
    company && (['seller', 'buyer'] as const).find((side) => Number(order[COMPANY[side]]) === company.company_id)
  const withOrder = (c: Context, id: unknown, run: (order: KeptOrder, side: Side, person: Person) => Response) =>
    withSignedIn(c, world, (person) => {
      const order = world.data(auctionOrders).get(Number(id))
      const side = order && sideOf(order, person)
      return side ? run(order, side, person) : refuseWith(c, '订单不存在')
    })

  app.get('/trade/get/order/:id', (c) =>
    withOrder(c, c.req.param('id'), ({ lot: _, fee: __, ...record }) => ok(c, record, { server_time: world.now() })),
  )
  app.get('/trade/giveup/reason/meta', (c) =>
    ok(
      c,
      REASONS.map((details_reason, n) => ({ id_giveup_reason: n + 1, details_reason })),
      { server_time: world.now() },
    ),
  )

  for (const [path, side, from, to] of ACTIONS)
    app.post(path, async (c) => {
      const { id_order, reason, id_giveup_reason } = await requestFieldsOf(c)
      return withOrder(c, id_order, (order, ownSide) => {
        if (ownSide !== side) return refuseWith(c, '您不能进行该操作')
        const confirms = path === '/buyers/order/confirm'
        const paid = order.fee?.pay_flag === 2
        if (confirms && paid && [10, 13].includes(order.state_flow))
          return refuseWith(c, '交易已关闭，已付的咨询费将在1-3个工作日内原路退还')
        if (!from.includes(order.state_flow)) return refuseWith(c, '订单状态已变化，请刷新后再试')
        if (confirms && !paid) return refuseWith(c, '请先支付平台服务咨询费')
        if (to === 10 && !REASONS[Number(id_giveup_reason) - 1]) return refuseWith(c, '请选择取消原因')
        const disputes = path.includes('/feedback/')
        if (disputes && !String(reason ?? '').trim()) return refuseWith(c, '请输入争议内容')
        move(world, order, to, disputes ? String(reason) : '')
        return ok(c, { id_order })
      })
    })

  // ---- The buyer's consulting fee to the platform: 1 % of the price, at least 50 and at most 2,000 yuan ----

  /** Lets this user pay the consulting fee. Any user of the buyer's company can pay it, but it is paid only once. */
  const makePayable = (order: KeptOrder, fee: ConsultingFee, buyer: Person): void => {
    const paid = ({ id_payment }: { id_payment: number | string }) => {
      fee.pay_flag = 2
      order.fee = fee
      bookFee(world, Number(order.id_company_buyer), fee, Number(id_payment))
    }
    const open = () => order.state_flow === 1 && order.fee?.pay_flag !== 2
    addBill(world, { buyer, kind: 'consult', money: fee.money, open, paid }, fee.id)
  }
  app.get('/consult/payment/:id', (c) =>
    withOrder(c, c.req.param('id'), (order, side, person) => {
      if (order.fee && side === 'buyer') makePayable(order, order.fee, person)
      return ok(c, order.fee)
    }),
  )
  app.post('/consult/order/:id/add/2', (c) =>
    withOrder(c, c.req.param('id'), (order, side, buyer) => {
      if (side !== 'buyer' || order.state_flow !== 1) return refuseWith(c, '订单状态已变化，请刷新后再试')
      if (order.fee?.pay_flag === 2) return refuseWith(c, '咨询费已支付，请勿重复支付')
      const money = Math.min(2_000_000, Math.max(50_000, Math.round(order.money_order / 1_000) * 10))
      const fee = { id: world.newId(), money, pay_flag: 1 }
      order.fee = fee
      makePayable(order, fee, buyer)
      return ok(c, { id: fee.id, money })
    }),
  )

  // ---- The other side's company name, which is hidden until the buyer has confirmed the order ----

  const nameOf = (id: number) => world.companies.get(id)?.company_name ?? rivalNames[id] ?? ''
  const deals = ({ company }: Person, other: number) =>
    [...world.data(auctionOrders).values()].filter(({ id_company_buyer, id_company_sales }) => {
      const pair = [Number(id_company_buyer), Number(id_company_sales)]
      return pair.includes(company?.company_id ?? 0) && pair.includes(other)
    })
  app.get('/buysaler/fuzzyinfo/:id', (c) =>
    withSignedIn(c, world, (person) => {
      const id = Number(c.req.param('id'))
      return deals(person, id).length
        ? ok(c, { company_name: `${nameOf(id).charAt(0)}***` })
        : refuseWith(c, '公司不存在')
    }),
  )
  app.get('/buysaler/info/:id', (c) =>
    withSignedIn(c, world, (person) => {
      const id = Number(c.req.param('id'))
      const known = deals(person, id).some(({ state_flow }) => state_flow !== 1)
      return known ? ok(c, { company_name: nameOf(id) }) : refuseWith(c, '确认竞买后才能查看')
    }),
  )

  // ---- Lists of orders, and the number of orders that are still open ----

  const ordersOf = (c: Context, side: Side) => {
    const id = world.personOf(c)?.company?.company_id
    return [...world.data(auctionOrders).values()]
      .filter((order) => id && Number(order[COMPANY[side]]) === id)
      .sort((a, b) => b.ltm_state_create - a.ltm_state_create)
  }
  const listed = (c: Context, order: KeptOrder): ListedOrder => {
    const { lot, state_flow, ltm_state_create, money_order, money_unit, id_order, amount } = order
    const { id_goods_revision, name_goods, amount_quantifier } = lot
    return {
      id_order,
      id_goods_revision,
      name_goods,
      url_pic: mainPictureOf(c, lot),
      amount,
      amount_quantifier,
      ltm_order_create: ltm_state_create,
      state_order: state_flow,
      price: money_order,
      money_unit,
    }
  }
  for (const [side, all, count, probe] of [
    ['buyer', '/buyers/list/order', '/buyers/uncomplete/order/count', '/buyers/list'],
    ['seller', '/saler/order/list/query', '/saler/uncomplete/order/count', '/saler/order/list'],
  ] as const) {
    const list = (c: Context) => ordersOf(c, side).map((order) => listed(c, order))
    app.get(all, (c) => withSignedIn(c, world, () => ok(c, list(c))))
    app.get(count, (c) => ok(c, ordersOf(c, side).filter(({ state_flow }) => OPEN.includes(state_flow)).length))
    app.get(probe, (c) =>
      world.personOf(c)?.company ? ok(c, list(c)) : c.json({ response_status: 'NO_ROLE', message: '您没有权限查看' }),
    )
  }
}

const OPEN = [1, 2, 3, 5, 6]
