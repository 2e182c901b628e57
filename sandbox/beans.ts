/*
 * Keeps a prepaid balance of beans for each person, with routes to buy beans, read the log and
 * request invoices, and `spend` to charge for a question. All of them work on the same purse,
 * which `purse` creates on first use. A purchase goes through create, getapp and query, in this
 * order, and the beans are credited only in the query. Credits and charges are also written to the
 * log, where invoice requests look up the purchase.
 */
import type { Hono } from 'hono'
import { fieldsOf, no, ok, type Person, signedIn, type World } from './world'

/** Free questions of somebody new. */
const FREE = 3
const DAY = 86_400_000

interface Entry {
  id: number
  /** 1 bought, 2 used. */
  type: 1 | 2
  /** 0 no invoice, 1 being made out, 2 made out. */
  taxState: 0 | 1 | 2
  remark: string
  createTime: number
  /**
   * Beans moved by this entry, not the balance after it. It is positive for purchases and uses
   * alike, and `type` gives the direction. A free question has 0.
   */
  balance: number
  /** In 1/1,000 yuan. */
  money: number
}

interface Purse {
  balance: number
  freeTimes: number
  /**
   * Newest first, since `enter` adds at the front.
   */
  log: Entry[]
  invoices: Record<string, unknown>[]
}

/**
 * `money` is in 1/1,000 yuan: the second plan sells 100 beans for 9.90 yuan.
 */
const plans = [
  { id: 1, type: 1, money: 1_000, balance: 40 },
  { id: 2, type: 0, money: 9_900, balance: 100 },
  { id: 3, type: 0, money: 49_000, balance: 520 },
  { id: 4, type: 0, money: 99_000, balance: 1_100 },
]

/** What beans cost, who has how many, and the invoices for them. */
export function beans(ai: Hono, world: World): void {
  // Payments by order id. `state` is 0 after creation, 1 once the payment data was handed out, and
  // 3 once the beans are credited.
  const payments = new Map<string, { plan: (typeof plans)[number]; person: Person; state: number }>()

  ai.get('/balance/get', (c) => {
    const person = world.who(c)
    if (!person) return c.json({})
    const { balance, freeTimes } = purse(world, person)
    // Counted from the time of the request, so the expiry date moves on with each call.
    return c.json({ balance, freeTimes, expireTime: world.now() + 365 * DAY })
  })
  ai.get('/balance/free/max', (c) => c.json(FREE))
  ai.get('/balance/logs', (c) => {
    const person = world.who(c)
    return c.json(person ? purse(world, person).log : [])
  })

  ai.get('/payment/set/meals', (c) => ok(c, plans))
  ai.post('/payment/create', async (c) => {
    const { paySetMealId } = await fieldsOf(c)
    return signedIn(c, world, (person) => {
      const plan = plans.find(({ id }) => id === Number(paySetMealId))
      if (!plan) return no(c, '请选择充值套餐')
      const id = `AI${world.id()}`
      payments.set(id, { plan, person, state: 0 })
      return ok(c, { id })
    })
  })
  ai.post('/wechat/pay/getapp', async (c) => {
    const { out_trade_no, total_fee } = await fieldsOf(c)
    const payment = payments.get(String(out_trade_no))
    // The client sends yuan while plans hold 1/1,000 yuan, so 9.9 becomes 9,900. Rounding removes
    // floating-point errors that would break the comparison.
    if (!payment || payment.plan.money !== Math.round(Number(total_fee) * 1_000)) return no(c, '支付金额不正确')
    payment.state = 1
    const time = Math.floor(world.now() / 1_000)
    return ok(c, { appid: 'wx-kalvo', nonce_str: 'n1', mch_id: 'm1', prepay_id: `p${time}`, time, sign: 's1' })
  })
  // The client asks once WeChat has told it of the payment.
  ai.get('/wechat/pay/query/serv', (c) => {
    const payment = payments.get(c.req.query('out_trade_no') ?? '')
    if (!payment) return no(c, '订单不存在')
    const { plan, person, state } = payment
    // A payment still in state 0 gets no beans. After crediting, the state is 3, so asking again
    // just reports it.
    if (state === 1) {
      payment.state = 3
      purse(world, person).balance += plan.balance
      enter(world, person, { type: 1, taxState: 0, remark: '充值Kalvo豆', balance: plan.balance, money: plan.money })
    }
    return ok(c, { state: payment.state })
  })

  ai.post('/tax/create', async (c) => {
    const request = await fieldsOf(c)
    return signedIn(c, world, (person) => {
      const { log, invoices } = purse(world, person)
      // Only purchases can be invoiced. The id of a used entry gets the same refusal as an unknown
      // one.
      const entry = log.find(({ id, type }) => id === Number(request.balanceLogId) && type === 1)
      if (!entry) return no(c, '充值记录不存在')
      if (entry.taxState) return no(c, '该记录已申请过发票')
      entry.taxState = 1
      world.after(60_000, () => (entry.taxState = 2))
      // `money` comes after the spread, so the amount in the log overrides one sent by the client.
      invoices.unshift({ ...request, money: entry.money, createTime: world.now() })
      return ok(c)
    })
  })
  ai.get('/tax/list', (c) => {
    const person = world.who(c)
    return ok(c, person ? purse(world, person).invoices : [])
  })
}

const purses = () => new Map<Person, Purse>()

/**
 * Returns the stored purse, not a copy, so callers change balances directly on it.
 */
export function purse(world: World, person: Person): Purse {
  const all = world.part(purses)
  if (!all.has(person)) all.set(person, person.as === 'buyer' ? filled(world) : newPurse())
  return all.get(person)!
}

const newPurse = (): Purse => ({ balance: 0, freeTimes: FREE, log: [], invoices: [] })

function filled(world: World): Purse {
  const entry = (
    id: number,
    days: number,
    type: 1 | 2,
    balance: number,
    money = 0,
    taxState: Entry['taxState'] = 0,
  ) => ({
    id,
    type,
    taxState,
    remark: type === 1 ? '充值Kalvo豆' : 'AI提问',
    createTime: world.now() - days * DAY,
    balance,
    money,
  })
  // The order matters: the invoices below take their dates from the entries at index 4 and 5, the
  // two purchases whose `taxState` isn't 0.
  const log = [
    entry(80_217, 0.2, 2, 8),
    entry(80_209, 1.1, 2, 8),
    entry(80_188, 3.4, 1, 1_100, 99_000),
    entry(80_143, 9.6, 2, 16),
    entry(80_102, 21.3, 1, 520, 49_000, 1),
    entry(79_960, 64.5, 1, 100, 9_900, 2),
  ]
  const invoice = {
    type: 1,
    companyName: '深圳市海图智能设备有限公司',
    taxNo: '91440300MA5EXAMPLE',
    tel: '0755-26880000',
    addr: '深圳市南山区科技园北区 8 栋',
  }
  return {
    balance: 1_280,
    freeTimes: 0,
    log,
    invoices: [
      { ...invoice, money: 49_000, createTime: log[4]!.createTime + DAY },
      { ...invoice, money: 9_900, createTime: log[5]!.createTime + DAY },
    ],
  }
}

/**
 * Only writes the log. The caller has to change the balance itself.
 */
function enter(world: World, person: Person, entry: Omit<Entry, 'id' | 'createTime'>): void {
  purse(world, person).log.unshift({ id: world.id(), createTime: world.now(), ...entry })
}

/** Takes a question's price: a free question where there is one, beans otherwise. Whether there was enough. */
export function spend(world: World, person: Person, cost: number): boolean {
  const own = purse(world, person)
  // While free questions are left, the price is 0, so an empty purse passes the next check. With
  // none left, a balance of 5 and a cost of 8, the question is refused and nothing is changed or
  // logged.
  const balance = own.freeTimes > 0 ? 0 : cost
  if (own.balance < balance) return false
  own.balance -= balance
  if (!balance) own.freeTimes--
  enter(world, person, { type: 2, taxState: 0, remark: balance ? 'AI提问' : 'AI提问（免费）', balance, money: 0 })
  return true
}
