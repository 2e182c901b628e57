import { lasting } from '../../common/hand_over'
import type { LoadedOrder } from '../../trade/order/lines'

/** What the cart hands to the checkout: an order that is not made yet. */
export interface Draft extends Pick<LoadedOrder, 'id_saler' | 'money_order' | 'details'> {
  /** The address that was chosen in the book; without one it goes to the default. */
  id_address?: string
  /** As soon as the order is made. */
  id_order?: string
}

export const ordered = lasting<Draft>('confirm_info')
