import { toast } from '../../shell/dialogs'
import type { Screen } from '../../shell/navigation'
import { NETWORK_ERROR } from '../../shell/screen_messages'
import { isPaidButNotDelivered, paymentMemory } from '../../trade/payment/payment_delivery'
import { addService, askDefaultContact } from '../api'
import { isPayable, type ServiceOrder } from './order'

/** Its money has gone, though the servers don't know it yet: it becomes no other service, and isn't deleted. */
export function isPaying(service: ServiceOrder): boolean {
  const begun = paymentMemory('auctionService', service.id_serv_order).get()
  return isPayable(service) && !!begun && isPaidButNotDelivered(begun)
}

/** To where a service is paid. */
export function openService(screen: Screen, serv_id: number | string): void {
  screen.open('/moduleAuction/pages/order/service_buy', { serv_id })
}

/**
 * Orders a service for a lot and leads to its payment. Ask first whether there is one already: `askServices`. `telling`
 * is how `checkSuccess` tells why there is none.
 */
export async function orderService(
  screen: Screen,
  id_serv: number,
  lot: number | string,
  telling: Parameters<Screen['checkSuccess']>[1] = {},
): Promise<void> {
  const contact = await screen.ifStillHere(askDefaultContact())
  if (!screen.checkSuccess(contact, telling)) return
  if (!contact.data) return toast('请先设置默认联系人')
  const made = await screen.ifStillHere(addService(id_serv, lot, contact.data.id_contact)) // it stands in his list all the same
  if (!screen.checkSuccess(made, telling)) return
  if (made.data) openService(screen, made.data.id_serv_order)
  else toast(NETWORK_ERROR)
}
