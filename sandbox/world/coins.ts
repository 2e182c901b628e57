import type { CoinEntry } from '../../src/wallet/coins/coins'
import type { World } from './world'

/** A balance of coins, with which companies and users buy services of the platform. Amounts are in 1/1,000 yuan. */
export interface Coins {
  money: number
  /** 1: the platform's staff are handling a withdrawal of these coins. */
  state: 0 | 1
  /** All changes of the balance, the newest first. */
  logs: CoinEntry[]
}

export const newCoins = (money: number): Coins => ({ money, state: 0, logs: [] })

/** Adds coins, or spends them if `change` is negative. Returns false, and changes nothing, if there aren't enough. */
export function changeCoins(
  world: World,
  coins: Coins,
  change: number,
  /** Purpose of the change. `val_desc` is its kind; the app shows some kinds as a badge. */
  { desc, val_desc }: Pick<CoinEntry, 'desc' | 'val_desc'>,
  ltm_create = world.now(),
): boolean {
  if (!Number.isSafeInteger(change)) throw new Error(`${change} is no amount of coins`)
  if (coins.money + change < 0) return false
  coins.money += change
  coins.logs.unshift({
    id: world.newId(),
    desc,
    val_desc,
    money: Math.abs(change),
    type_change: change < 0 ? 2 : 1,
    ltm_create,
  })
  return true
}
