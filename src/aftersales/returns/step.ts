import type { Screen } from '../../shell/navigation'
import { useOrder } from '../../trade/order/order'
import { RETURN_SHIPMENT } from '../../trade/order/pictures'
import { defaultReminder, is, orderScreen, type Side } from '../../trade/order/state'

/** The groups of the photos that prove a return, the waybill first. */
export const RETURNED = RETURN_SHIPMENT.map(({ group }) => group)

/**
 * The order of a return, for the screen of one of its steps. When it stands elsewhere, for a list can be older than its order,
 * the screen of its state takes this one's place; one that was closed for a reason says it here. Of goods that are on their way
 * back, several screens tell, by how their money stands.
 */
export function useStep(screen: Screen<{ id: string }>, side: Side, fits = is('returnSent', 'returned')) {
  let seen: number | undefined

  return useOrder(screen, side, {
    stays: true,
    actionOrder: (order) => {
      const { id_order: id, state_order } = order
      const path = orderScreen(side, state_order)
      const goneOn = seen !== undefined && seen !== state_order
      seen = state_order
      const other = goneOn || (!defaultReminder(state_order) && !fits(order))
      if (other && path && path !== screen.route.path) screen.replace(path, { id })
    },
  })
}
