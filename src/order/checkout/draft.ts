import { lastingStorage } from '../../common/screen_storage'
import type { LoadedOrder } from '../../trade/order/order_lines'

/** An order that hasn't been created yet. The cart passes it to the checkout. */
export interface OrderDraft extends Pick<LoadedOrder, 'id_saler' | 'money_order' | 'details'> {
  /** Id of the delivery address that the buyer has chosen. Without it, his default address is used. */
  id_address?: string
  /** Number of the order, once the checkout has created it. */
  id_order?: string
}

export const orderDraft = lastingStorage<OrderDraft>('confirm_info')
