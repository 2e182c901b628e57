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
  /** 1: the company may bid. 2: the auction is over, and the deposit isn't refunded yet. 3: refunded. 5: forfeited. */
  state_deposit: number
}

/** A payment or refund of a deposit. `type` 2: payment, 1: refund. */
export interface DepositMovement {
  id_ref: number
  type: 1 | 2
  ltm_create: number
  deposit: Deposit
}

/**
 * Creates the deposits for the sample lots, and their payments and refunds (`flows`). In both lists, the newest come
 * first.
 */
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
      // Order states in which the buyer gets his deposit back: 4 completed, 8 seller at fault, 12 cancelled by
      // agreement. Bidders who didn't win have no order, and are treated like state 4.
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
  // Load the deposits before setting the bidder number. The first call of `deposits` creates a deposit for each bidder
  // number, so this company would get two.
  const kept = world.data(deposits)
  lot.numbers.set(company, bidderNumberOf(company))
  take(world, kept, company, lot, world.now())
}

/**
 * Refunds the deposits for a lot a day after its auction. If the lot was sold, the winner's deposit is kept until his
 * order is closed.
 */
export function settleDeposits(world: World, lot: KeptLot): void {
  const winner = lot.state_goods === 8 ? leadingBid(lot.bids)?.id_auction : undefined
  const kept = world.data(deposits)
  for (const deposit of kept.all) {
    if (deposit.lot !== lot || deposit.state_deposit !== 1) continue
    deposit.state_deposit = 2
    if (lot.numbers.get(deposit.company) !== winner) world.after(DAY, () => giveBack(world, kept, deposit))
  }
}

/**
 * Ends the deposit of a lot's buyer when his order is closed. If `lost` is true, he loses the deposit; otherwise, it is
 * refunded a day later.
 */
export function closeDeposit(world: World, lot: KeptLot, company: number, lost: boolean): void {
  const kept = world.data(deposits)
  const deposit = kept.all.find((one) => one.lot === lot && one.company === company)
  if (deposit && lost) deposit.state_deposit = 5
  else if (deposit) world.after(DAY, () => giveBack(world, kept, deposit))
}
