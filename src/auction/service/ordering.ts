import type { Screen } from '../../shell/navigation'
import { toast } from '../../shell/over'
import { LOST } from '../../shell/speaking'
import { begunPayment, isTaken } from '../../trade/payment/paid'
import { addService, askDefaultContact } from '../api'
import { isPayable, type ServiceOrder } from './order'

/** Its money has gone, though the servers don't know it yet: it becomes no other service, and isn't deleted. */
export function isPaying(service: ServiceOrder): boolean {
  const begun = begunPayment('auctionService', service.id_serv_order).get()
  return isPayable(service) && !!begun && isTaken(begun)
}

/** To where a service is paid. */
export function openService(screen: Screen, serv_id: number | string): void {
  screen.open('/moduleAuction/pages/order/service_buy', { serv_id })
}

/**
 * Orders a service for a lot and leads to its payment. Ask first whether there is one already: `askServices`. `telling`
 * is how `took` tells why there is none.
 */
export async function orderService(
  screen: Screen,
  id_serv: number,
  lot: number | string,
  telling: Parameters<Screen['took']>[1] = {},
): Promise<void> {
  const contact = await screen.here(askDefaultContact())
  if (!screen.took(contact, telling)) return
  if (!contact.data) return toast('请先设置默认联系人')
  const made = await screen.here(addService(id_serv, lot, contact.data.id_contact)) // it stands in his list all the same
  if (!screen.took(made, telling)) return
  if (made.data) openService(screen, made.data.id_serv_order)
  else toast(LOST)
}
