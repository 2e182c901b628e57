import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { askContact, askDefaultContact, askLot, askMainPicture, askService } from '../api'
import { useServiceNames } from './names'

export type Service = ReturnType<typeof useService>

/**
 * Loads the service order whose `serv_id` is in the screen's query, with its lot and contact person. `buying`: true on
 * the screen where the user pays. There, errors are shown, and the default contact replaces a deleted one.
 */
export function useService(buying: boolean) {
  const { serv_id } = useScreen(
    '/moduleAuction/pages/order/service_buy',
    '/moduleAuction/pages/order/service_success',
  ).query
  const order = useLoad(() => askService(serv_id))
  const how = { dependsOn: () => order.data, reportErrorTo: buying ? 'banner' : 'nobody' } as const

  const contact = useLoad(async () => {
    const { id_contact } = order.data!
    const chosen = id_contact ? await askContact(id_contact) : undefined
    const gone = !id_contact || (buying && chosen?.res === 's' && !chosen.data)
    const response = gone ? await askDefaultContact() : chosen
    // `null` removes the former contact from the screen. `useLoad` would ignore `undefined`.
    return response && { ...response, data: response.data ?? null }
  }, how)
  const lot = useLoad(() => askLot(order.data!.order_ref!), how)
  const mainPicture = useLoad(() => askMainPicture(order.data!.order_ref!), how)

  return { serv_id, nameOf: useServiceNames(), order, contact, lot, mainPicture }
}
