import type { CoinEntry } from '../../src/wallet/coins/coins'
import type { World } from './world'

/** The platform's own coins, in 1/1,000 yuan. */
export interface Coins {
  money: number
  /** 1 while somebody works on a withdrawal. */
  state: 0 | 1
  /** Newest first. */
  logs: CoinEntry[]
}

export const newCoins = (money: number): Coins => ({ money, state: 0, logs: [] })

/** Adds coins, or spends them with a negative amount. False when there aren't enough; then nothing has changed. */
export function changeCoins(
  world: World,
  coins: Coins,
  change: number,
  /** What for: `val_desc` is the kind of movement that the log shows by a badge. */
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
