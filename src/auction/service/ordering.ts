import { toast } from '../../shell/dialogs'
import type { Screen } from '../../shell/navigation'
import { NETWORK_ERROR } from '../../shell/screen_messages'
import { isPaidButNotDelivered, paymentMemory } from '../../trade/payment/payment_delivery'
import { addService, askDefaultContact } from '../api'
import { isPayable, type ServiceOrder } from './order'

/**
 * Returns whether the user has paid for a service but the servers don't know of the payment yet. Until they do, the
 * service order must not be changed or deleted.
 */
export function isPaying(service: ServiceOrder): boolean {
  const begun = paymentMemory('auctionService', service.id_serv_order).get()
  return isPayable(service) && !!begun && isPaidButNotDelivered(begun)
}

/** Opens the screen on which the user pays for a service. */
export function openService(screen: Screen, serv_id: number | string): void {
  screen.open('/moduleAuction/pages/order/service_buy', { serv_id })
}

/**
 * Orders a service for a lot and opens its payment screen. Callers must first check with `askServices` that the user
 * has no such order yet. `failureOptions`: how errors are shown.
 */
export async function orderService(
  screen: Screen,
  id_serv: number,
  lot: number | string,
  failureOptions: Parameters<Screen['checkSuccess']>[1] = {},
): Promise<void> {
  const contact = await screen.ifStillHere(askDefaultContact())
  if (!screen.checkSuccess(contact, failureOptions)) return
  if (!contact.data) return toast('请先设置默认联系人')
  // If the user leaves during this request, he finds the order in his list of services.
  const made = await screen.ifStillHere(addService(id_serv, lot, contact.data.id_contact))
  if (!screen.checkSuccess(made, failureOptions)) return
  if (made.data) openService(screen, made.data.id_serv_order)
  else toast(NETWORK_ERROR)
}
