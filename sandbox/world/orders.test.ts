import type { Context } from 'hono'
import { expect, test, vi } from 'vitest'
import { complain, examine, withdraw } from './disputes'
import { addEnquiry, enquiries } from './enquiries'
import { answerEnquiry } from './enquiry_answers'
import { market } from './market'
import { notices } from './notices'
import {
  automaticActions,
  changeState,
  confirmPayment,
  createOrder,
  finishReturn,
  isPaying,
  penalizeSeller,
  purchaseOf,
  scheduleTimeout,
  STEP_TIME_LIMITS,
} from './order_transitions'
import { DAY } from './orders'
import { outsideBuyers } from './outside_buyers'
import { addPastPayment, payments, payOrder } from './payments'
import { accountOf, LEAST_DEPOSIT, moneyOutsideAccounts, moveMoney as transfer } from './purses'
import { type Person, World } from './world'

const [BUYER, SELLER] = [2101, 2102]

/** Creates a world with an unpaid order. Buyer and seller have enough money for its price and penalties. */
function createUnpaidOrder(buyer?: Person) {
  const world = new World()
  transfer(world, 9_000_000, [world.data(moneyOutsideAccounts), 'cards'], [accountOf(world, BUYER), 'balance'])
  transfer(world, 9_000_000, [world.data(moneyOutsideAccounts), 'cards'], [accountOf(world, SELLER), 'deposit'])
  const listing = world.data(market).goods.find((one) => one.id_company === SELLER && one.stock > 1_000)!
  const line = { code: listing.code_goods, brand: '', goods_package: '', batch_no: '2024+', count: 100 }
  const fields = { uid: 5101, desc_goods: '', id_division: '440305', has_tax: 0, is_showip: 0, hour_expired: 72 }
  const details = [{ ...line, ltm_delivery: 0, flag_replace: 0 }]
  answerEnquiry(world, addEnquiry(world, { ...fields, details }, [SELLER]), SELLER, 0)
  const [quotation] = world.data(enquiries).quotations
  const to = { uname: '', phone: '', address: '', id_division: '440305' }
  const quantity = Number(quotation!.list[0]!.min_qty)
  const trade = createOrder(world, { buyer: buyer ?? world.person('buyer'), quotation: quotation!, quantity, to })
  if (typeof trade === 'string') throw new Error(trade)
  return { world, trade, listing, quantity }
}

test('ordered goods are reserved, leave the stock when shipped, and return to it when sent back', () => {
  const { world, trade, listing, quantity } = createUnpaidOrder()
  const { stock, stock_withhold } = listing
  const moved = () => [listing.stock - stock, listing.stock_withhold - stock_withhold]
  changeState(world, trade, 'shipped')
  expect(moved()).toEqual([-quantity, -quantity])
  for (const state of ['returnAsked', 'returnAgreed', 'returnSent'] as const) changeState(world, trade, state)
  expect(moved()).toEqual([-quantity, -quantity])
  finishReturn(world, trade)
  expect(moved()).toEqual([0, -quantity])
})

test("an order doesn't expire between its payment and the change of its state", () => {
  const { world, trade } = createUnpaidOrder()
  world.bankLead = 60_000
  trade.order.ltm_pay_end = world.now() + 30_000
  scheduleTimeout(world, trade)
  payOrder(world, purchaseOf(trade), { paymentWay: '00' }, () => confirmPayment(world, trade))
  world.setClock(world.now() + 40_000)
  expect([trade.order.state_order, isPaying(world, trade)]).toEqual([1, true])
  world.setClock(world.now() + 30_000)
  expect([trade.order.state_order, isPaying(world, trade)]).toEqual([2, false])
})

test('if the buyer extends the deadline for receipt, the order counts as received only after the new deadline', () => {
  const { world, trade } = createUnpaidOrder()
  changeState(world, trade, 'shipped')
  trade.order.delay_days = 3
  const states = [0, 3].map((days) => {
    world.setClock(trade.order.ltm_receive + STEP_TIME_LIMITS.LTM_RCV_END + days * DAY + 1_000)
    return trade.order.state_order
  })
  expect(states).toEqual([4, 5])
})

test('a buyer without an e-account gets refunds, but no penalty payments from the seller', () => {
  const { world, trade } = createUnpaidOrder(new World().data(outsideBuyers).get(6_201))
  penalizeSeller(world, trade, 3)
  expect([trade.order.forfeit, accountOf(world, SELLER).deposit, world.data(payments)]).toEqual([0, 9_000_000, []])
  const { entry } = addPastPayment(world, purchaseOf(trade), '10', world.now())
  for (const state of ['paid', 'shipped', 'returnSent'] as const) changeState(world, trade, state)
  finishReturn(world, trade)
  world.setClock(world.now() + 6_000)
  expect(entry.status).toBe('70')
})

test('after a penalty, the deposit of an enterprise is topped up, so that it can quote again', () => {
  const { world, trade } = createUnpaidOrder()
  const seller = accountOf(world, SELLER)
  seller.deposit = LEAST_DEPOSIT
  penalizeSeller(world, trade, 3)
  expect(seller.deposit).toBe(LEAST_DEPOSIT - trade.order.forfeit)
  expect(trade.order.forfeit).toBeGreaterThan(0)
  world.setClock(world.now() + 61_000)
  expect(seller.deposit).toBe(LEAST_DEPOSIT)
})

test('both sides get a message about the end of a dispute, even if it was dismissed', () => {
  const { world, trade } = createUnpaidOrder()
  const titlesFor = (uid: number) => (world.data(notices).get(uid) ?? []).map(({ content_msg }) => content_msg)
  for (const ending of ['仲裁已结束', '争议不成立，订单继续进行']) {
    trade.disputes.push({ type: 1, detail: '', result: '', state: 1 })
    changeState(world, trade, 'disputedByBuyer')
    examine(world, trade)
    for (let n = 0; n < 3; n++) world.setClock(world.now() + 20_500)
    for (const uid of [5101, 5102]) expect(titlesFor(uid)).toContain(ending)
  }
  expect(titlesFor(5102).filter((title) => title === '买家发起争议')).toHaveLength(2)
  expect(trade.order.state_order).toBe(4)
  // The platform must ignore a withdrawn dispute, even if the order's state still shows it until a bank transfer is refunded.
  trade.order.type_pay = 1
  complain(world, trade, 3, '')
  withdraw(world, trade, '卖家已撤销争议')
  world.setClock(world.now() + 20_500)
  expect([trade.order.state_order, trade.disputes.at(-1)!.result]).toEqual([36, '卖家已撤销争议'])
})

test('a job still runs if its timer fires a moment before the clock reaches its time', () => {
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

test('the sandbox acts for an inactive side, but only while the other side is active', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const { world, trade } = createUnpaidOrder()
  const acted = vi.fn()
  world.data(automaticActions).set('shipped', ['buyer', acted])
  const sendRequest = (as: string) => {
    const { session } = world.signIn(world.person(as))
    world.personOf({ req: { raw: { headers: new Headers({ cookie: `zolmek_zolmek=${session}` }) } } } as Context)
  }
  sendRequest('buyer')
  changeState(world, trade, 'shipped')
  const pass = (minutes: number) => {
    vi.setSystemTime(Date.now() + minutes * 60_000)
    world.setClock(Date.now())
  }
  pass(1)
  pass(10)
  expect(acted).not.toHaveBeenCalled()
  sendRequest('seller')
  pass(1)
  expect(acted).toHaveBeenCalledOnce()
  vi.useRealTimers()
})
