import type { Hono } from 'hono'
import type { BeanEntry, BeanInvoice, BeanPlan } from '../../src/assistant/beans/beans'
import { ok, type Person, refuseWith, requestFieldsOf, type World } from '../world/world'

/** A user's account at the AI service: beans (its currency), the log of their changes, and invoices. */
interface Purse {
  balance: number
  freeTimes: number
  logs: BeanEntry[]
  invoices: BeanInvoice[]
}

type Plan = Required<BeanPlan>

interface Payment {
  person: Person
  plan: Plan
  /** State of the payment. 1: unpaid, 3: paid. */
  state: 1 | 3
}

/** Number of free questions for a new user. */
export const FREE_QUESTIONS = 3

const PLANS: Plan[] = [
  { id: 'p1', type: 0, balance: 100, money: 9_900 },
  { id: 'p2', type: 0, balance: 320, money: 29_900 },
  { id: 'p3', type: 0, balance: 1_120, money: 98_000 },
  { id: 'p9', type: 1, balance: 20, money: 1_000 },
]

const purses = () => new Map<Person, Purse>()
const payments = () => new Map<string, Payment>()

export function purse(world: World, person: Person): Purse {
  const all = world.data(purses)
  if (!all.has(person)) all.set(person, person.company ? used(world) : empty())
  return all.get(person)!
}

const empty = (): Purse => ({ balance: 0, freeTimes: FREE_QUESTIONS, logs: [], invoices: [] })

/** Returns the account of a user who has bought beans twice and asked 20 questions. */
function used(world: World): Purse {
  const full = { ...empty(), freeTimes: 0 }
  const daysAgo = (days: number) => world.now() - days * 86_400_000
  topUp(world, full, PLANS[2]!, daysAgo(40))
  for (let n = 0; n < 20; n++) note(world, full, { type: 2, balance: 8, remark: 'KalvoAI提问' }, daysAgo(38 - n * 1.9))
  topUp(world, full, PLANS[1]!, daysAgo(0.5))
  return full
}

function note(world: World, to: Purse, entry: Pick<BeanEntry, 'type' | 'balance' | 'remark'>, createTime: number) {
  to.balance += entry.type === 1 ? entry.balance : -entry.balance
  to.logs.unshift({ id: world.newId(), taxState: 0, money: 0, createTime, ...entry })
}

function topUp(world: World, to: Purse, { balance, money }: Plan, at = world.now()): void {
  note(world, to, { type: 1, balance, remark: 'Kalvo豆充值' }, at)
  to.logs[0]!.money = money
}

/** Charges a question: uses up a free one, or takes `cost` beans. Returns false if there aren't enough beans. */
export function charge(world: World, person: Person, cost: number): boolean {
  const from = purse(world, person)
  if (from.freeTimes > 0) from.freeTimes--
  else if (from.balance < cost) return false
  else note(world, from, { type: 2, balance: cost, remark: 'KalvoAI提问' }, world.now())
  return true
}

/** Adds the beans of a payment after WeChat has received the money. Does nothing if the payment wasn't for beans. */
export function addBoughtBeans(world: World, id: string): void {
  const payment = world.data(payments).get(id)
  if (payment?.state !== 1) return
  payment.state = 3
  topUp(world, purse(world, payment.person), payment.plan)
}

/** Routes for beans: plans, payments, the log and invoices. The paths are relative to the path of the AI service. */
export function beanRoutes(ai: Hono, world: World): void {
  ai.get('/balance/get', (c) => {
    const person = world.personOf(c)
    if (!person) return c.json({})
    const { balance, freeTimes } = purse(world, person)
    return c.json({ balance, freeTimes })
  })
  ai.get('/balance/free/max', (c) => c.json(FREE_QUESTIONS))
  ai.get('/balance/logs', (c) => {
    const person = world.personOf(c)
    return c.json(person ? purse(world, person).logs : [])
  })

  ai.get('/payment/set/meals', (c) => ok(c, PLANS))
  ai.post('/payment/create', async (c) => {
    const [person, { paySetMealId }] = [world.personOf(c), await requestFieldsOf(c)]
    const plan = PLANS.find(({ id }) => id === paySetMealId)
    if (!person || !plan) return refuseWith(c, person ? '请选择套餐' : '请先登录')
    const id = `AI${world.newId()}`
    world.data(payments).set(id, { person, plan, state: 1 })
    return ok(c, { id })
  })
  ai.post('/wechat/pay/getapp', async (c) => {
    const { out_trade_no, total_fee } = await requestFieldsOf(c)
    const payment = world.data(payments).get(String(out_trade_no))
    if (!payment || payment.person !== world.personOf(c)) return refuseWith(c, '支付单不存在')
    if (total_fee !== payment.plan.money / 1_000) return refuseWith(c, '支付金额不正确')
    const time = Math.floor(world.now() / 1_000)
    return ok(c, {
      appid: 'wx-sandbox',
      nonce_str: 'n1',
      mch_id: '1900',
      prepay_id: String(out_trade_no),
      time,
      sign: 's',
    })
  })
  ai.get('/wechat/pay/query/serv', (c) => {
    const payment = world.data(payments).get(c.req.query('out_trade_no') ?? '')
    if (!payment || payment.person !== world.personOf(c)) return refuseWith(c, '支付单不存在')
    return ok(c, { state: payment.state })
  })

  ai.post('/tax/create', async (c) => {
    const [person, fields] = [world.personOf(c), await requestFieldsOf(c)]
    if (!person) return refuseWith(c, '请先登录')
    const { logs, invoices } = purse(world, person)
    const entry = logs.find(({ id, type }) => type === 1 && String(id) === fields.balanceLogId)
    if (!entry) return refuseWith(c, '充值记录不存在')
    if (entry.taxState !== 0) return refuseWith(c, '该笔充值已申请过开票')
    entry.taxState = 1
    world.after(60_000, () => (entry.taxState = 2))
    const { companyName, type, taxNo, tel, addr } = fields as unknown as BeanInvoice
    invoices.unshift({ companyName, type, taxNo, tel, addr, money: entry.money, createTime: world.now() })
    return ok(c)
  })
  ai.get('/tax/list', (c) => {
    const person = world.personOf(c)
    return ok(c, person ? purse(world, person).invoices : [])
  })
}
