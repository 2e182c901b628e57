import type { Screen } from '../../shell/navigation'
import type { LoadedOrder } from '../../trade/order/lines'
import { useOrder } from '../../trade/order/order'
import { RETURN_SHIPMENT } from '../../trade/order/pictures'
import { checkState, isReturn, orderScreen, type Side } from '../../trade/order/state'

/** The groups of the photos that prove a return, the waybill first. */
export const RETURNED = RETURN_SHIPMENT.map(({ group }) => group)

/**
 * The order of a return, for the screen of one of its steps. It is shown in whatever state it was opened; once it has gone
 * on, or when nothing goes back at all, the screen of its state takes this one's place. `actionOrder` can lead elsewhere
 * from the beginning.
 */
export function useStep(screen: Screen<{ id: string }>, side: Side, actionOrder?: (order: LoadedOrder) => unknown) {
  let seen: number | undefined

  return useOrder(screen, side, {
    stays: true,
    actionOrder: (order) => {
      const { id_order: id, state_order } = order
      const path = orderScreen(side, state_order)
      const goneOn = seen !== undefined && seen !== state_order
      seen = state_order
      const other = goneOn || (checkState(state_order) && !isReturn(order))
      if (other && path && path !== screen.route.path) return screen.replace(path, { id })
      return actionOrder?.(order)
    },
  })
}
