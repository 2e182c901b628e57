import type { SignedInUser } from '../../shell/signed_in_user'
import type { Lot } from './record'
import { isSold, isUnsold } from './states'

/** -1 not known yet, 0 deposits are taken, 1 they aren't any more, 2 bidding, 3 over. */
export type Phase = -1 | 0 | 1 | 2 | 3

const MINUTE = 60_000

/** A lot can be over before its time: its seller has withdrawn it. */
export const isOver = ({ state_goods }: Pick<Lot, 'state_goods'>): boolean =>
  isSold(state_goods) || isUnsold(state_goods)

/** Where a lot stands at a moment. `stop`: how many minutes before the start deposits end. */
export function phaseAt(
  now: number,
  lot: Pick<Lot, 'ltm_auction_start' | 'ltm_auction_end' | 'state_goods'> | undefined,
  stop: number | undefined,
): Phase {
  if (!lot) return -1
  if (isOver(lot) || now >= lot.ltm_auction_end) return 3
  if (now >= lot.ltm_auction_start) return 2
  if (stop === undefined) return -1
  return now >= lot.ltm_auction_start - stop * MINUTE ? 1 : 0
}

/** 0 nobody who could bid, 1 somebody of another company, 2 the seller's own people. */
export type UserType = 0 | 1 | 2

export function userTypeOf(person: SignedInUser | null, lot: Pick<Lot, 'id_company'>): UserType {
  if (!person?.id_company) return 0
  return person.id_company === String(lot.id_company) ? 2 : 1
}
