import { useLoad } from '../../shell/load'
import { askTerms } from '../api'
import type { AuctionTerms } from './record'

/** The fields that `useLotCardTerms` needs in each record of a list of lots or auction orders. */
export interface ListedLot {
  id_goods_revision: number | string
  /** Prices and rules of the lot's auction, loaded when the lot's card is first shown. */
  terms?: AuctionTerms
}

/**
 * Loads the auction terms of a lot for its card, and stores them in the lot's record. When the user switches tabs and
 * the card is created again, it takes the terms from the record without a request.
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
