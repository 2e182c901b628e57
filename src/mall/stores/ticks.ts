import type { Offer } from '../../trade/listing/listing'

/** What one store has of a part number. Its first offer stands for it in the list; one of them can be ticked. */
export interface Group {
  offers: Offer[]
  ticked?: Offer
  /** Whether the kind of the store is known, as far as it can be. */
  known: boolean
}

export const MOST_TICKED = 10

/** Ticks an offer in place of its store's other one, or takes its tick away. Whether there was room for it. */
export function tick(groups: Group[], group: Group, offer: Offer): boolean {
  const off = group.ticked === offer
  const full = groups.filter(({ ticked }) => ticked).length >= MOST_TICKED
  if (!off && full && group.ticked !== group.offers[0]) return false
  group.ticked = off ? undefined : offer
  return true
}

/** The ticked offer comes first and stands for its store from now on. */
export function bringForward(group: Group): void {
  const { ticked, offers } = group
  if (ticked) group.offers = [ticked, ...offers.filter((offer) => offer !== ticked)]
}
