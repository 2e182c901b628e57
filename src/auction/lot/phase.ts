import type { SignedInUser } from '../../shell/signed_in_user'
import type { Lot } from './record'
import { isSold, isUnsold } from './states'

/**
 * Phase of an auction. -1: unknown. 0: deposits can be paid. 1: it is too late for deposits, but too early for bids.
 * 2: bidding is open. 3: the auction is over.
 */
export type Phase = -1 | 0 | 1 | 2 | 3

const MINUTE = 60_000

/** Returns whether the auction has ended. This can be before the planned end, because a lot can be withdrawn. */
export const isOver = ({ state_goods }: Pick<Lot, 'state_goods'>): boolean =>
  isSold(state_goods) || isUnsold(state_goods)

/** Returns a lot's phase at the time `now`. Deposits close `depositStop` minutes before the auction starts. */
export function phaseAt(
  now: number,
  lot: Pick<Lot, 'ltm_auction_start' | 'ltm_auction_end' | 'state_goods'> | undefined,
  depositStop: number | undefined,
): Phase {
  if (!lot) return -1
  if (isOver(lot) || now >= lot.ltm_auction_end) return 3
  if (now >= lot.ltm_auction_start) return 2
  if (depositStop === undefined) return -1
  return now >= lot.ltm_auction_start - depositStop * MINUTE ? 1 : 0
}

/**
 * The user's relation to a lot. 0: he is signed out or has no company. 1: he belongs to another company than the
 * seller's, so he may bid. 2: he belongs to the seller's company.
 */
export type UserType = 0 | 1 | 2

export function userTypeOf(person: SignedInUser | null, lot: Pick<Lot, 'id_company'>): UserType {
  if (!person?.id_company) return 0
  return person.id_company === String(lot.id_company) ? 2 : 1
}
