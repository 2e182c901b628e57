import type { Screen } from '../../shell/navigation'
import { useOrder } from '../../trade/order/order'
import { RETURN_PICTURE_GROUPS } from '../../trade/order/pictures'
import type { Order } from '../../trade/order/record'
import type { Side } from '../../trade/order/state'

/** The groups of the photos that prove a return, the waybill first. */
export const RETURN_PHOTO_GROUPS = RETURN_PICTURE_GROUPS.map(({ group }) => group)

/**
 * The order of a return, for the screen of one of its steps. It is shown in whatever state it was opened, for its record can lag
 * behind what was done a moment ago, unless it `goes` on from there. When its state changes later, the screen goes with it.
 */
export const useReturnOrder = (screen: Screen<{ id: string }>, side: Side, goes?: (order: Order) => boolean) =>
  useOrder(screen, side, { staysOpen: (order, goneOn) => !goneOn && !goes?.(order) })
