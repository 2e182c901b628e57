import { leadingBid } from '../../src/auction/bidding/bids'
import { DAY } from '../world/orders'
import type { World } from '../world/world'
import { bidderNumberOf, type KeptLot, lots, RIVALS } from './lots'
import { auctionOrders, FORFEITS } from './order_data'

export interface Deposit {
  id_deposit: number
  company: number
  lot: KeptLot
  ltm_deposit_create: number
  /** 1: the company may bid, 2: waiting for the refund, 3: refunded, 5: forfeited. */
  state_deposit: number
}

/** A payment of a deposit (`type` 2) or its refund (1). */
export interface DepositMovement {
  id_ref: number
  type: 1 | 2
  ltm_create: number
  deposit: Deposit
}

/** Creates the deposits and movements that belong to the sample lots, newest first. */
export function deposits(world: World): { all: Deposit[]; flows: DepositMovement[] } {
  const kept = { all: [] as Deposit[], flows: [] as DepositMovement[] }
  const orders = world.data(auctionOrders)
  const sorted = [...world.data(lots).values()].sort((a, b) => a.ltm_auction_start - b.ltm_auction_start)
  for (const lot of sorted)
    for (const company of lot.numbers.keys()) {
      if (RIVALS.includes(company)) continue
      const deposit = take(world, kept, company, lot, lot.ltm_auction_start - 2 * DAY)
      if (lot.state_goods === 6) continue
      const order = orders.get(lot.id_order ?? 0)
      const state = order?.id_company_buyer === company ? order.state_flow : 4
      // A winner's deposit is refunded if the trade ended without his fault. Other bidders count as state 4.
      const free = [4, 8, 12].includes(state) && world.now() - lot.ltm_auction_end > 3 * DAY
      deposit.state_deposit = FORFEITS.includes(state) ? 5 : free ? 3 : 2
      if (deposit.state_deposit === 3) giveBack(world, kept, deposit, lot.ltm_auction_end + DAY)
    }
  return kept
}

function take(world: World, { all, flows }: ReturnType<typeof deposits>, company: number, lot: KeptLot, at: number) {
  const deposit = { id_deposit: world.newId(), company, lot, ltm_deposit_create: at, state_deposit: 1 }
  all.unshift(deposit)
  flows.unshift({ id_ref: world.newId(), type: 2, ltm_create: at, deposit })
  return deposit
}

function giveBack(world: World, { flows }: ReturnType<typeof deposits>, deposit: Deposit, at = world.now()): void {
  deposit.state_deposit = 3
  flows.unshift({ id_ref: world.newId(), type: 1, ltm_create: at, deposit })
}

/** Registers a company's deposit for a lot. The company gets a bidder number, and may bid from now on. */
export function registerDeposit(world: World, company: number, lot: KeptLot): void {
  if (lot.numbers.has(company)) return
  // Must run before the number is set: its first call creates a deposit for each number, and would duplicate this one.
  const kept = world.data(deposits)
  lot.numbers.set(company, bidderNumberOf(company))
  take(world, kept, company, lot, world.now())
}

/** Refunds the deposits within a day after the bidding, except the winner's. An unsold lot has no winner. */
export function settleDeposits(world: World, lot: KeptLot): void {
  const winner = lot.state_goods === 8 ? leadingBid(lot.bids)?.id_auction : undefined
  const kept = world.data(deposits)
  for (const deposit of kept.all) {
    if (deposit.lot !== lot || deposit.state_deposit !== 1) continue
    deposit.state_deposit = 2
    if (lot.numbers.get(deposit.company) !== winner) world.after(DAY, () => giveBack(world, kept, deposit))
  }
}

/** Refunds the buyer's deposit within a day after the trade has ended, or forfeits it if `lost` is true. */
export function closeDeposit(world: World, lot: KeptLot, company: number, lost: boolean): void {
  const kept = world.data(deposits)
  const deposit = kept.all.find((one) => one.lot === lot && one.company === company)
  if (deposit && lost) deposit.state_deposit = 5
  else if (deposit) world.after(DAY, () => giveBack(world, kept, deposit))
}
