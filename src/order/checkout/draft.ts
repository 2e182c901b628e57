import { lastingStorage } from '../../common/screen_storage'
import type { LoadedOrder } from '../../trade/order/order_lines'

/** The order that the checkout shows before the server has created it. The cart stores this draft for the checkout. */
export interface OrderDraft extends Pick<LoadedOrder, 'id_saler' | 'money_order' | 'details'> {
  /** Id of the delivery address that the buyer has chosen. Without it, his default address is used. */
  id_address?: string
  /** Number of the order; undefined until the checkout has created the order on the server. */
  id_order?: string
}

export const orderDraft = lastingStorage<OrderDraft>('confirm_info')
