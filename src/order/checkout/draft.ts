import { storage } from '../../platform/storage'
import type { LoadedOrder } from '../../trade/order/order'

const KEY = 'confirm_info'

/** What the cart hands to the checkout: an order that is not made yet. */
export interface Draft extends Pick<LoadedOrder, 'id_saler' | 'money_order' | 'details'> {
  /** The address that was chosen in the book; without one it goes to the default. */
  id_address?: string
  /** As soon as the order is made. */
  id_order?: string
}

export const writeDraft = (draft: Draft): void => storage.set(KEY, JSON.stringify(draft))

export function readDraft(): Draft | undefined {
  try {
    const draft = JSON.parse(storage.get(KEY)) as Draft | null
    return draft?.details[0] && draft
  } catch {
    return undefined // nothing has been ordered yet
  }
}
