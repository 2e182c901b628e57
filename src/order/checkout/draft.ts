import { lastingStorage } from '../../common/screen_storage'
import type { LoadedOrder } from '../../trade/order/order_lines'

/** What the cart hands to the checkout: an order that is not made yet. */
export interface OrderDraft extends Pick<LoadedOrder, 'id_saler' | 'money_order' | 'details'> {
  /** The address that was chosen in the book; without one it goes to the default. */
  id_address?: string
  /** As soon as the order is made. */
  id_order?: string
}

export const orderDraft = lastingStorage<OrderDraft>('confirm_info')
