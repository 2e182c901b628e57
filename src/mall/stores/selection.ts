import type { Offer } from '../../trade/listing/listing'

/**
 * One store's offers for the searched part number. The results show only the first offer. `ticked`: the selected offer.
 */
export interface StoreOffers {
  offers: Offer[]
  ticked?: Offer
  /** False while `org_type` (the kind of seller) is loading. True once it is loaded, has failed or takes too long. */
  known: boolean
}

export const MAX_SELECTED = 10

/**
 * Selects an offer, or deselects it if it is already selected. Each store has at most one selected offer. Returns false
 * if `MAX_SELECTED` stores already have a selected offer. Even then, a store whose first offer is selected can switch
 * to another of its offers.
 */
export function selectOffer(groups: StoreOffers[], group: StoreOffers, offer: Offer): boolean {
  const isSelected = group.ticked === offer
  const isFull = groups.filter(({ ticked }) => ticked).length >= MAX_SELECTED
  if (!isSelected && isFull && group.ticked !== group.offers[0]) return false
  group.ticked = isSelected ? undefined : offer
  return true
}

/** Moves the selected offer to the front, because the search results show only the first offer of each store. */
export function showSelectedFirst(group: StoreOffers): void {
  const { ticked, offers } = group
  if (ticked) group.offers = [ticked, ...offers.filter((offer) => offer !== ticked)]
}
