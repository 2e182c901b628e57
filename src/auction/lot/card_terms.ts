import { useLoad } from '../../shell/load'
import { askTerms } from '../api'
import type { Terms } from './record'

/** What a list tells of a lot. */
export interface Listed {
  id_goods_revision: number | string
  /** Read once its card shows. */
  terms?: Terms
}

/**
 * The terms of a card's lot. Cards come and go with the tabs of their list: what one has read stays with its record, until the
 * list is read anew.
 */
export function useTerms(lot: () => Listed) {
  const terms = useLoad(() => askTerms(lot().id_goods_revision), {
    by: () => !lot().terms && lot(),
    tell: 'banner',
    came: (read) => (lot().terms = read),
  })
  terms.data ??= lot().terms
  return terms
}
