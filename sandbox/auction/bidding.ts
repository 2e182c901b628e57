import { currentPrice, leadingBid } from '../../src/auction/bidding/bids'
import { bidError, nextPrice } from '../../src/auction/bidding/rules'
import type { World } from '../world/world'
import { settleDeposits } from './deposits'
import { EXTENSION_MINUTES, type KeptLot, lots, MINUTE, relistLot, RIVALS } from './lots'
import { sell } from './orders'

const lineOf = ({ id_goods_revision }: KeptLot) => `/websocket/goodsdetail/${id_goods_revision}`

/** Takes a bid and tells everybody what became of it; or says why there can be none. */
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

/** One of the two whom nobody plays raises by a step, unless that gets too dear. */
function rival(world: World, lot: KeptLot, limit: number): void {
  const price = nextPrice(currentPrice(lot.bids), lot)
  const leader = leadingBid(lot.bids)?.id_auction
  const next = RIVALS.find((one) => lot.numbers.get(one) !== leader)!
  if (price <= limit) bid(world, lot, next, price)
}

/** They answer a person after a moment. */
export const scheduleRivalBid = (world: World, lot: KeptLot): void =>
  world.after(4_000, () => rival(world, lot, lot.limit))

/** And raise now and then while somebody watches, but leave room for him. */
function raiseNowAndThen(world: World, lot: KeptLot): void {
  world.after(25_000, () => {
    if (lot.state_goods !== 6) return
    if (world.sockets.get(lineOf(lot))?.size) rival(world, lot, (lot.money_start + lot.limit) / 2)
    raiseNowAndThen(world, lot)
  })
}

/** Lots begin and end by the servers' clock. */
export function runAuctions(world: World): void {
  for (const lot of world.data(lots).values()) {
    if (lot.state_goods === 6) run(world, lot)
    if (lot.state_goods === 7) awaitStart(world, lot)
  }
}

/** Bidding for a lot on the shelf begins at its time. */
export function awaitStart(world: World, lot: KeptLot): void {
  world.after(lot.ltm_auction_start - world.now(), () => {
    if (lot.state_goods !== 7) return
    lot.state_goods = 6
    run(world, lot)
  })
}

function run(world: World, lot: KeptLot): void {
  raiseNowAndThen(world, lot)
  awaitEnd(world, lot)
}

function awaitEnd(world: World, lot: KeptLot): void {
  world.after(lot.ltm_auction_end - world.now(), () => {
    if (lot.state_goods !== 6) return
    if (world.now() < lot.ltm_auction_end) return awaitEnd(world, lot) // a late bid has put it off
    const sold = !!leadingBid(lot.bids)
    lot.state_goods = sold ? 8 : 10
    settleDeposits(world, lot)
    if (sold) sell(world, lot)
    if (lot.again) run(world, relistLot(world, lot))
  })
}

/** Takes a lot out of its auction before the end: nobody has won it, and the deposits go back. */
export function withdrawLot(world: World, lot: KeptLot): void {
  lot.state_goods = 10
  settleDeposits(world, lot)
}
