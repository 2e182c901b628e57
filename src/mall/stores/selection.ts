import type { Offer } from '../../trade/listing/listing'

/** What one store has of a part number. Its first offer stands for it in the list; one of them can be ticked. */
export interface StoreOffers {
  offers: Offer[]
  ticked?: Offer
  /** Whether the kind of the store is known, as far as it can be. */
  known: boolean
}

export const MAX_SELECTED = 10

/** Ticks an offer in place of its store's other one, or takes its tick away. Whether there was room for it. */
export function selectOffer(groups: StoreOffers[], group: StoreOffers, offer: Offer): boolean {
  const off = group.ticked === offer
  const full = groups.filter(({ ticked }) => ticked).length >= MAX_SELECTED
  if (!off && full && group.ticked !== group.offers[0]) return false
  group.ticked = off ? undefined : offer
  return true
}

/** The ticked offer comes first and stands for its store from now on. */
export function showSelectedFirst(group: StoreOffers): void {
  const { ticked, offers } = group
  if (ticked) group.offers = [ticked, ...offers.filter((offer) => offer !== ticked)]
}
