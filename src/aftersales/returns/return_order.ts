import type { Screen } from '../../shell/navigation'
import { useOrder } from '../../trade/order/order'
import { RETURN_PICTURE_GROUPS } from '../../trade/order/pictures'
import type { Order } from '../../trade/order/record'
import type { Side } from '../../trade/order/state'

/**
 * Numbers of the picture groups with the photos that prove the shipment of returned goods. The first group has the
 * waybill.
 */
export const RETURN_PHOTO_GROUPS = RETURN_PICTURE_GROUPS.map(({ group }) => group)

/**
 * Loads the order for the screen of one step of a return. The order's state can lag behind the user's last step. So if
 * the state belongs to another screen, that screen opens only if `isLaterState` returns true, if the state changes
 * later, or if the server refuses a step.
 */
export const useReturnOrder = (screen: Screen<{ id: string }>, side: Side, isLaterState?: (order: Order) => boolean) =>
  useOrder(screen, side, { staysOpen: (order, goneOn) => !goneOn && !isLaterState?.(order) })
