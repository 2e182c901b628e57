import type { Deduction, Refundable } from '../../src/shop/deposit/ledger'
import type { Store } from '../../src/trade/store/store'
import { market } from '../world/market'
import type { World } from '../world/world'

export interface KeptTopUp extends Refundable {
  money: number
  /** The store has requested a refund of this top-up. */
  asked?: true
}

interface Deposit {
  topUps: KeptTopUp[]
  cuts: Deduction[]
}

/** Deposits that stores have paid to the platform, in 1/1,000 yuan, keyed by company id. */
const deposits = () => new Map<number, Deposit>()

export function depositOf(world: World, id_company: number): Deposit {
  const all = world.data(deposits)
  if (!all.has(id_company)) all.set(id_company, { topUps: [], cuts: [] })
  return all.get(id_company)!
}

/**
 * Returns a store's record. If the store has paid deposits, the field `deposit` contains what is left of them, in fen.
 */
export function storeRecordOf(world: World, id_company: number): Store | null {
  const store = world.data(market).stores.get(id_company)
  const { topUps } = depositOf(world, id_company)
  const deposit = topUps.reduce((sum, { balance }) => sum + balance, 0) / 10
  return store && topUps.length ? { ...store, deposit } : (store ?? null)
}

export function addTopUp(
  world: World,
  id_company: number,
  money: number,
  ltm_create = world.now(),
  paid = world.newId(),
) {
  const topUp: KeptTopUp = { id: world.newId(), id_payment: paid, money, balance: money, ltm_create }
  depositOf(world, id_company).topUps.push(topUp)
  return topUp
}

/** Deducts money from a store's deposit, from the oldest top-ups first. */
export function deductDeposit(world: World, id_company: number, money: number, why: Partial<Deduction>): void {
  const { topUps, cuts } = depositOf(world, id_company)
  let left = money
  for (const topUp of topUps) {
    const taken = Math.min(left, topUp.balance)
    topUp.balance -= taken
    left -= taken
  }
  if (left) throw new Error(`the deposit of ${id_company} doesn't cover ${money}`)
  cuts.push({ id: world.newId(), money, ltm_create: world.now(), ...why })
}

/** Requests the refund of top-ups of a store's deposit. The money is paid back after `ms` milliseconds. */
export function refund(world: World, id_company: number, wanted: KeptTopUp[], ms: number): void {
  for (const topUp of wanted) topUp.asked = true
  world.after(ms, () => {
    for (const topUp of wanted) {
      const money = topUp.balance
      topUp.balance = 0
      depositOf(world, id_company).cuts.push({
        id: world.newId(),
        money,
        ltm_create: world.now(),
        memo: '店铺退回押金',
      })
    }
  })
}
