import { useLoad } from '../../shell/load'
import { askTerms } from '../api'
import type { AuctionTerms } from './record'

/** A record in a list of lots or auction orders, as far as `useLotCardTerms` needs it. */
export interface ListedLot {
  id_goods_revision: number | string
  /** Loaded when the record's card is first drawn. */
  terms?: AuctionTerms
}

/**
 * Loads the auction terms for a card and saves them in the card's record. A change of tabs destroys the cards; new ones
 * find the terms in the record and send no request.
 */
export function useLotCardTerms(lot: () => ListedLot) {
  const terms = useLoad(() => askTerms(lot().id_goods_revision), {
    dependsOn: () => !lot().terms && lot(),
    reportErrorTo: 'banner',
    onLoaded: (read) => (lot().terms = read),
  })
  terms.data ??= lot().terms
  return terms
}
