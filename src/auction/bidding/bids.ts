import type { Bid } from '../lot/record'

/** Lists of bids begin with the newest. A refused bid leads nobody and takes nothing from anybody. */
const accepted = ({ is_accept }: Bid) => Number(is_accept) === 1

/** Who leads, and who has won when it is over. */
export const leaderOf = (bids: Bid[]): Bid | undefined => bids.find(accepted)

/** 0 while there is no accepted bid. */
export const currentPrice = (bids: Bid[]): number =>
  bids.reduce((most, bid) => (accepted(bid) ? Math.max(most, bid.price_bid) : most), 0)

export function wordFor(bid: Bid, leader: Bid | undefined, over: boolean): string {
  if (!accepted(bid)) return '失败'
  if (bid !== leader) return '出局'
  return over ? '成交' : '领先'
}

const keyOf = ({ id_auction, ltm_bid, price_bid }: Bid) => `${id_auction} ${ltm_bid} ${price_bid}`

/** Adds bids that a list may hold already. Each takes its place by its time, also when it comes late. */
export function withBids(list: Bid[], more: Bid[]): Bid[] {
  const known = new Set(list.map(keyOf))
  const missing = more.filter((bid) => !known.has(keyOf(bid)))
  if (!missing.length) return list
  return [...missing, ...list].sort((a, b) => b.ltm_bid - a.ltm_bid || (b.ordinal_bid ?? 0) - (a.ordinal_bid ?? 0))
}
