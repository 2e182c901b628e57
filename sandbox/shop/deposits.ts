import type { Hono } from 'hono'
import type { Deduction, Refundable } from '../../src/shop/deposit/ledger'
import { fieldsOf, no, ok, type World } from '../world/world'
import { asOwner } from './stores'

interface KeptTopUp extends Refundable {
  money: number
  /** It has been asked back. */
  asked?: true
}

interface Deposit {
  topUps: KeptTopUp[]
  cuts: Deduction[]
}

/** What stores keep with the platform, by the company's id. */
const deposits = () => new Map<number, Deposit>()

export function depositOf(world: World, id_company: number): Deposit {
  const all = world.part(deposits)
  if (!all.has(id_company)) all.set(id_company, { topUps: [], cuts: [] })
  return all.get(id_company)!
}

export function addTopUp(world: World, id_company: number, money: number, ltm_create = world.now(), paid = world.id()) {
  const topUp: KeptTopUp = { id: world.id(), id_payment: paid, money, balance: money, ltm_create }
  depositOf(world, id_company).topUps.push(topUp)
  return topUp
}

/** Takes from the oldest top-ups first. */
export function cut(world: World, id_company: number, money: number, why: Partial<Deduction>): void {
  const { topUps, cuts } = depositOf(world, id_company)
  let left = money
  for (const topUp of topUps) {
    const taken = Math.min(left, topUp.balance)
    topUp.balance -= taken
    left -= taken
  }
  if (left) throw new Error(`the deposit of ${id_company} doesn't cover ${money}`)
  cuts.push({ id: world.id(), money, ltm_create: world.now(), ...why })
}

/** Asks top-ups back; after a while the money is on its way. */
export function refund(world: World, id_company: number, wanted: KeptTopUp[], ms: number): void {
  for (const topUp of wanted) topUp.asked = true
  world.after(ms, () => {
    for (const topUp of wanted) {
      const money = topUp.balance
      topUp.balance = 0
      depositOf(world, id_company).cuts.push({
        id: world.id(),
        money,
        ltm_create: world.now(),
        memo: '店铺退回押金',
      })
    }
  })
}

/** The deposit of a store: what there is, what moved it, and asking it back. */
export function depositLedger(app: Hono, world: World): void {
  const oldEnough = (topUp: KeptTopUp) => {
    const day = new Date(topUp.ltm_create)
    return day.setMonth(day.getMonth() + 6) <= world.now() && topUp.balance > 0 && !topUp.asked
  }

  app.get('/icshop/deposit', (c) =>
    asOwner(c, world, (id) => {
      const { topUps } = depositOf(world, id)
      if (!topUps.length) return ok(c)
      const money = topUps.reduce((sum, { balance }) => sum + balance, 0)
      return ok(c, { money, state: topUps.some(({ asked, balance }) => asked && balance) ? 2 : 1 })
    }),
  )
  app.get('/icshop/deposit/cut', (c) => asOwner(c, world, (id) => ok(c, depositOf(world, id).cuts)))
  app.get('/icshop/deposit/logs', (c) =>
    asOwner(c, world, (id) =>
      ok(
        c,
        depositOf(world, id).topUps.map(({ id_payment, money, ltm_create }) => ({ id_payment, money, ltm_create })),
      ),
    ),
  )
  app.get('/icshop/can/refund', (c) => asOwner(c, world, (id) => ok(c, depositOf(world, id).topUps.filter(oldEnough))))
  app.post('/icshop/apply/refund', async (c) => {
    const ids: unknown = await fieldsOf(c)
    return asOwner(c, world, (id) => {
      if (!Array.isArray(ids) || !ids.length) return no(c, '请选择退款')
      const wanted = depositOf(world, id).topUps.filter((topUp) => ids.includes(topUp.id) && oldEnough(topUp))
      if (wanted.length !== ids.length) return no(c, '所选保证金已申请退回，请勿重复申请')
      refund(world, id, wanted, 60_000)
      return ok(c)
    })
  })
}
