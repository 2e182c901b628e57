import type { Bid } from '../lot/record'

/**
 * Returns whether a bid was accepted. Refused bids stay in the list, but count neither for the lead nor for the price.
 * Bids from the socket can have `is_accept` as a string.
 */
export const isAccepted = ({ is_accept }: Bid) => Number(is_accept) === 1

/** Returns the leading bid. After the auction's end, this is the winning bid. `bids` must be sorted newest first. */
export const leadingBid = (bids: Bid[]): Bid | undefined => bids.find(isAccepted)

/** Returns the highest accepted price, or 0 if no bid has been accepted. */
export const currentPrice = (bids: Bid[]): number =>
  bids.reduce((most, bid) => (isAccepted(bid) ? Math.max(most, Number(bid.price_bid) || 0) : most), 0)

export function bidStatusText(bid: Bid, leader: Bid | undefined, over: boolean): string {
  if (!isAccepted(bid)) return '失败'
  if (bid !== leader) return '出局'
  return over ? '成交' : '领先'
}

const keyOf = ({ id_auction, ltm_bid, price_bid }: Bid) => `${id_auction} ${ltm_bid} ${price_bid}`

/** Returns `list` with `bid` inserted by time, newest first. If the list already has the bid, returns it unchanged. */
export function insertBid(list: Bid[], bid: Bid): Bid[] {
  const compare = (one: Bid) => one.ltm_bid - bid.ltm_bid || (one.ordinal_bid ?? 0) - (bid.ordinal_bid ?? 0)
  const place = list.findIndex((one) => keyOf(one) === keyOf(bid) || compare(one) < 0)
  if (place < 0) return [...list, bid]
  return keyOf(list[place]!) === keyOf(bid) ? list : [...list.slice(0, place), bid, ...list.slice(place)]
}

/** Returns `list` with the objects from `known` for unchanged bids, so that Vue doesn't render their rows again. */
export function reuseRecords(list: Bid[], known: Bid[]): Bid[] {
  const before = new Map(known.map((bid) => [keyOf(bid), bid]))
  return list.map((bid) => {
    const same = before.get(keyOf(bid))
    return same && same.ordinal_bid === bid.ordinal_bid && same.is_accept === bid.is_accept ? same : bid
  })
}
