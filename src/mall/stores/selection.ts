import type { Offer } from '../../trade/listing/listing'

/** One store's offers of a part number. The list shows the first one. `ticked`: the one that the user has selected. */
export interface StoreOffers {
  offers: Offer[]
  ticked?: Offer
  /** False while `org_type`, the kind of the store's company, is loading. Also true if that takes too long or fails. */
  known: boolean
}

export const MAX_SELECTED = 10

/**
 * Selects an offer, instead of another one of the same store, or deselects it. Returns false if too many stores are selected.
 * Then a selection can still move to another offer of its store, but only from the store's first offer.
 */
export function selectOffer(groups: StoreOffers[], group: StoreOffers, offer: Offer): boolean {
  const isSelected = group.ticked === offer
  const isFull = groups.filter(({ ticked }) => ticked).length >= MAX_SELECTED
  if (!isSelected && isFull && group.ticked !== group.offers[0]) return false
  group.ticked = isSelected ? undefined : offer
  return true
}

/** Moves the selected offer to the front, so that the list shows it for the store. */
export function showSelectedFirst(group: StoreOffers): void {
  const { ticked, offers } = group
  if (ticked) group.offers = [ticked, ...offers.filter((offer) => offer !== ticked)]
}
