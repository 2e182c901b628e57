import type { Screen } from '../../shell/navigation'
import { useOrder } from '../../trade/order/order'
import { RETURN_PICTURE_GROUPS } from '../../trade/order/pictures'
import type { Order } from '../../trade/order/record'
import type { Side } from '../../trade/order/state'

/** Numbers of the picture groups that prove the shipment of returned goods, such as the waybill (the first). */
export const RETURN_PHOTO_GROUPS = RETURN_PICTURE_GROUPS.map(({ group }) => group)

/**
 * Loads the order for the screen of one step of a return. A newly opened screen shows the order in any state, because
 * the record can lag behind the user's last step. The screen for the order's state replaces it only if `isLaterState`
 * accepts that state, or when the state changes.
 */
export const useReturnOrder = (screen: Screen<{ id: string }>, side: Side, isLaterState?: (order: Order) => boolean) =>
  useOrder(screen, side, { staysOpen: (order, goneOn) => !goneOn && !isLaterState?.(order) })
