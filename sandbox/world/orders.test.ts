import type { Context } from 'hono'
import { expect, test, vi } from 'vitest'
import { answer } from './answers'
import { addEnquiry, enquiries } from './enquiries'
import { market } from './market'
import { notices } from './notices'
import {
  absent,
  createOrder,
  isPaying,
  letTimeRun,
  move,
  paid,
  punish,
  purchaseOf,
  takeBack,
  TASK_TIMES,
} from './order_moves'
import { DAY } from './orders'
import { bookPaid, payments, payOrder } from './payments'
import { accountOf, LEAST_DEPOSIT, move as transfer, outside } from './purses'
import { complain, examine, withdraw } from './rulings'
import { strangers } from './strangers'
import { type Person, World } from './world'

const [BUYER, SELLER] = [2101, 2102]

/** An order of ten thousand pieces that waits to be paid. */
function begin(buyer?: Person) {
  const world = new World()
  transfer(world, 9_000_000, [world.part(outside), 'cards'], [accountOf(world, BUYER), 'balance'])
  transfer(world, 9_000_000, [world.part(outside), 'cards'], [accountOf(world, SELLER), 'deposit'])
  const listing = world.part(market).goods.find((one) => one.id_company === SELLER && one.stock > 1_000)!
  const line = { code: listing.code_goods, brand: '', goods_package: '', batch_no: '2024+', count: 100 }
  const written = { uid: 5101, desc_goods: '', id_division: '440305', has_tax: 0, is_showip: 0, hour_expired: 72 }
  const details = [{ ...line, ltm_delivery: 0, flag_replace: 0 }]
  answer(world, addEnquiry(world, { ...written, details }, [SELLER]), SELLER, 0)
  const [quotation] = world.part(enquiries).quotations
  const to = { uname: '', phone: '', address: '', id_division: '440305' }
  const quantity = Number(quotation!.list[0]!.min_qty)
  const trade = createOrder(world, { buyer: buyer ?? world.person('buyer'), quotation: quotation!, quantity, to })
  if (typeof trade === 'string') throw new Error(trade)
  return { world, trade, listing, quantity }
}

test('goods are put aside, leave the stock when they are shipped, and come back with a return', () => {
  const { world, trade, listing, quantity } = begin()
  const { stock, stock_withhold } = listing
  const moved = () => [listing.stock - stock, listing.stock_withhold - stock_withhold]
  move(world, trade, 'shipped')
  expect(moved()).toEqual([-quantity, -quantity])
  for (const state of ['returnAsked', 'returnAgreed', 'returnSent'] as const) move(world, trade, state)
  expect(moved()).toEqual([-quantity, -quantity])
  takeBack(world, trade)
  expect(moved()).toEqual([0, -quantity])
})

test('the bank knows of a payment before its order does, which can not expire meanwhile', () => {
  const { world, trade } = begin()
  world.bankLead = 60_000
  trade.order.ltm_pay_end = world.now() + 30_000
  letTimeRun(world, trade)
  payOrder(world, purchaseOf(trade), { paymentWay: '00' }, () => paid(world, trade))
  world.setClock(world.now() + 40_000)
  expect([trade.order.state_order, isPaying(world, trade)]).toEqual([1, true])
  world.setClock(world.now() + 30_000)
  expect([trade.order.state_order, isPaying(world, trade)]).toEqual([2, false])
})

test('a delivery that may take longer counts as received only then', () => {
  const { world, trade } = begin()
  move(world, trade, 'shipped')
  trade.order.delay_days = 3
  const states = [0, 3].map((days) => {
    world.setClock(trade.order.ltm_receive + TASK_TIMES.LTM_RCV_END + days * DAY + 1_000)
    return trade.order.state_order
  })
  expect(states).toEqual([4, 5])
})

test('who has no e-account gets no penalty, of which nobody is told, and his money back', () => {
  const { world, trade } = begin(new World().part(strangers).get(6_201))
  punish(world, trade, 3)
  expect([trade.order.forfeit, accountOf(world, SELLER).deposit, world.part(payments)]).toEqual([0, 9_000_000, []])
  const { entry } = bookPaid(world, purchaseOf(trade), '10', world.now())
  for (const state of ['paid', 'shipped', 'returnSent'] as const) move(world, trade, state)
  takeBack(world, trade)
  world.setClock(world.now() + 6_000)
  expect(entry.status).toBe('70')
})

test('a penalty keeps no enterprise from quoting for good', () => {
  const { world, trade } = begin()
  const seller = accountOf(world, SELLER)
  seller.deposit = LEAST_DEPOSIT
  punish(world, trade, 3)
  expect(seller.deposit).toBe(LEAST_DEPOSIT - trade.order.forfeit)
  expect(trade.order.forfeit).toBeGreaterThan(0)
  world.setClock(world.now() + 61_000)
  expect(seller.deposit).toBe(LEAST_DEPOSIT)
})

test('both sides hear how a dispute ended, also when it is dismissed and its order goes on', () => {
  const { world, trade } = begin()
  const told = (uid: number) => (world.part(notices).get(uid) ?? []).map(({ content_msg }) => content_msg)
  for (const ending of ['仲裁已结束', '争议不成立，订单继续进行']) {
    trade.disputes.push({ type: 1, detail: '', result: '', state: 1 })
    move(world, trade, 'disputedByBuyer')
    examine(world, trade)
    for (let n = 0; n < 3; n++) world.setClock(world.now() + 20_500)
    for (const uid of [5101, 5102]) expect(told(uid)).toContain(ending)
  }
  expect(told(5102).filter((title) => title === '买家发起争议')).toHaveLength(2)
  expect(trade.order.state_order).toBe(4)
  // One that was withdrawn is over, also while its order waits for a transfer to be paid back.
  trade.order.type_pay = 1
  complain(world, trade, 3, '')
  withdraw(world, trade, '卖家已撤销争议')
  world.setClock(world.now() + 20_500)
  expect([trade.order.state_order, trade.disputes.at(-1)!.result]).toEqual([36, '卖家已撤销争议'])
})

test('what is to come comes also when its timer is a moment ahead of the clock', () => {
  vi.useFakeTimers()
  const done = vi.fn()
  new World().after(3_000, done)
  vi.setSystemTime(Date.now() - 1)
  vi.advanceTimersByTime(3_000)
  expect(done).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(done).toHaveBeenCalledOnce()
  vi.useRealTimers()
})

test('what somebody should do is done for him once he has gone, and only when the other side waits', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const { world, trade } = begin()
  const acted = vi.fn()
  world.part(absent).set('shipped', ['buyer', acted])
  const ask = (as: string) => {
    const { session } = world.signIn(world.person(as))
    world.who({ req: { raw: { headers: new Headers({ cookie: `zolmek_zolmek=${session}` }) } } } as Context)
  }
  ask('buyer')
  move(world, trade, 'shipped')
  const pass = (minutes: number) => {
    vi.setSystemTime(Date.now() + minutes * 60_000)
    world.setClock(Date.now())
  }
  pass(1)
  pass(10)
  expect(acted).not.toHaveBeenCalled()
  ask('seller')
  pass(1)
  expect(acted).toHaveBeenCalledOnce()
  vi.useRealTimers()
})
