import { useLoad } from '../../shell/load'
import { askTerms } from '../api'
import type { AuctionTerms } from './record'

/** What a list tells of a lot. */
export interface ListedLot {
  id_goods_revision: number | string
  /** Read once its card shows. */
  terms?: AuctionTerms
}

/**
 * The terms of a card's lot. Cards come and go with the tabs of their list: what one has read stays with its record, until the
 * list is read anew.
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
