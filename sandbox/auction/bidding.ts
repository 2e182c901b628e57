import { currentPrice, leadingBid } from '../../src/auction/bidding/bids'
import { bidError, nextPrice } from '../../src/auction/bidding/rules'
import type { World } from '../world/world'
import { settleDeposits } from './deposits'
import { EXTENSION_MINUTES, type KeptLot, lots, MINUTE, relistLot, RIVALS } from './lots'
import { sell } from './orders'

const lineOf = ({ id_goods_revision }: KeptLot) => `/websocket/goodsdetail/${id_goods_revision}`

/**
 * Records a bid, accepted or refused, and sends it to all apps that show the lot. Returns an error text, and records
 * nothing, if the company may not bid.
 */
export function bid(world: World, lot: KeptLot, company: number, price_bid: number): string | undefined {
  const ltm_bid = world.now()
  const left = lot.ltm_auction_end - ltm_bid
  if (lot.state_goods !== 6 || left <= 0) return '该商品不在竞买期间'
  const id_auction = lot.numbers.get(company)
  if (!id_auction) return '您还没有缴纳保证金，不能出价'

  const leads = leadingBid(lot.bids)?.id_auction === id_auction
  const is_accept = leads || bidError(price_bid, currentPrice(lot.bids), lot) ? 0 : 1
  const made = { ordinal_bid: lot.bids.length + 1, id_auction, is_accept, price_bid, ltm_bid }
  lot.bids.unshift(made)
  const late = is_accept && left <= EXTENSION_MINUTES * MINUTE
  if (late) {
    lot.ltm_auction_end += EXTENSION_MINUTES * MINUTE
    lot.delay_times++
  }
  const end = late && { ltm_auction_end_delay: lot.ltm_auction_end, delay_times: lot.delay_times }
  world.broadcast(lineOf(lot), { msg: { ...made, ...end } })
  return undefined
}

/** Lets one of the two simulated bidders raise the price by one step, but not above `limit`. */
function raiseAsRival(world: World, lot: KeptLot, limit: number): void {
  const price = nextPrice(currentPrice(lot.bids), lot)
  const leader = leadingBid(lot.bids)?.id_auction
  const next = RIVALS.find((one) => lot.numbers.get(one) !== leader)!
  if (price <= limit) bid(world, lot, next, price)
}

/** Lets a simulated bidder respond to a user's bid after four seconds. */
export const scheduleRivalBid = (world: World, lot: KeptLot): void =>
  world.after(4_000, () => raiseAsRival(world, lot, lot.limit))

/**
 * Lets a simulated bidder raise the price every 25 s while somebody watches the lot. These bids stop halfway between
 * the starting price and the lot's `limit`, so that users can still win.
 */
function raiseRegularly(world: World, lot: KeptLot): void {
  world.after(25_000, () => {
    if (lot.state_goods !== 6) return
    if (world.sockets.get(lineOf(lot))?.size) raiseAsRival(world, lot, (lot.money_start + lot.limit) / 2)
    raiseRegularly(world, lot)
  })
}

/** Schedules the start or the end of each auction, on the servers' clock. */
export function runAuctions(world: World): void {
  for (const lot of world.data(lots).values()) {
    if (lot.state_goods === 6) run(world, lot)
    if (lot.state_goods === 7) awaitStart(world, lot)
  }
}

/** Starts the auction of a lot at its planned time. */
export function awaitStart(world: World, lot: KeptLot): void {
  world.after(lot.ltm_auction_start - world.now(), () => {
    if (lot.state_goods !== 7) return
    lot.state_goods = 6
    run(world, lot)
  })
}

function run(world: World, lot: KeptLot): void {
  raiseRegularly(world, lot)
  awaitEnd(world, lot)
}

function awaitEnd(world: World, lot: KeptLot): void {
  world.after(lot.ltm_auction_end - world.now(), () => {
    if (lot.state_goods !== 6) return
    if (world.now() < lot.ltm_auction_end) return awaitEnd(world, lot) // a late bid has extended the auction
    const sold = !!leadingBid(lot.bids)
    lot.state_goods = sold ? 8 : 10
    settleDeposits(world, lot)
    if (sold) sell(world, lot)
    if (lot.again) run(world, relistLot(world, lot))
  })
}

/**
 * Ends the auction of a lot early, or cancels it before its start. The lot then has no winner, and all deposits are
 * refunded.
 */
export function withdrawLot(world: World, lot: KeptLot): void {
  lot.state_goods = 10
  settleDeposits(world, lot)
}
