import type { Bid } from '../lot/record'

/**
 * Lists of bids begin with the newest. A refused bid leads nobody and takes nothing from anybody. One that is heard live can
 * say so by a text.
 */
export const isAccepted = ({ is_accept }: Bid) => Number(is_accept) === 1

/** Who leads, and who has won when it is over. */
export const leadingBid = (bids: Bid[]): Bid | undefined => bids.find(isAccepted)

/** 0 while there is no accepted bid. */
export const currentPrice = (bids: Bid[]): number =>
  bids.reduce((most, bid) => (isAccepted(bid) ? Math.max(most, Number(bid.price_bid) || 0) : most), 0)

export function bidStatusText(bid: Bid, leader: Bid | undefined, over: boolean): string {
  if (!isAccepted(bid)) return '失败'
  if (bid !== leader) return '出局'
  return over ? '成交' : '领先'
}

const keyOf = ({ id_auction, ltm_bid, price_bid }: Bid) => `${id_auction} ${ltm_bid} ${price_bid}`

/** Adds a bid that a list may hold already. It takes its place by its time, also when it comes late. */
export function insertBid(list: Bid[], bid: Bid): Bid[] {
  const later = (one: Bid) => one.ltm_bid - bid.ltm_bid || (one.ordinal_bid ?? 0) - (bid.ordinal_bid ?? 0)
  const place = list.findIndex((one) => keyOf(one) === keyOf(bid) || later(one) < 0)
  if (place < 0) return [...list, bid]
  return keyOf(list[place]!) === keyOf(bid) ? list : [...list.slice(0, place), bid, ...list.slice(place)]
}

/** A list that was read again, with the records of `known` where nothing has changed: their rows needn't be drawn anew. */
export function reuseRecords(list: Bid[], known: Bid[]): Bid[] {
  const before = new Map(known.map((bid) => [keyOf(bid), bid]))
  return list.map((bid) => {
    const same = before.get(keyOf(bid))
    return same && same.ordinal_bid === bid.ordinal_bid && same.is_accept === bid.is_accept ? same : bid
  })
}
