import { ref, shallowRef } from 'vue'
import { useLatest } from '../../shell/guards'
import { useScreen } from '../../shell/navigation'
import { type Answer, server } from '../../shell/server'
import type { Contact } from './contact'
import { askService, type ServiceOrder } from './order'

/**
 * The service of the screen's `serv_id`, with its lot and its contact. It is read anew whenever the screen shows. While it
 * is being bought (`buying`), the default contact stands in for one that is gone, and refusals are told.
 */
export function useService(buying: boolean) {
  const screen = useScreen('/moduleAuction/pages/order/service_buy', '/moduleAuction/pages/order/service_success')
  const [latest, latestContact] = [useLatest(), useLatest()]
  const { serv_id } = screen.query
  const order = shallowRef<ServiceOrder>()
  /** Why there is none. */
  const fault = ref<string>()
  const name_goods = ref('')
  const url_pic = ref('')
  /** Nothing until it is known, null for nobody. */
  const contact = shallowRef<Contact | null>()

  /** What was asked for, null for nothing. What can't be had stays on the screen as it was. */
  async function dataOf<T>(asked: Promise<Answer<T> | undefined>): Promise<T | null | undefined> {
    const answer = await asked
    if (buying && answer?.res === 'f') screen.banner(answer.msg)
    return answer?.res === 's' ? (answer.data ?? null) : undefined
  }

  async function askContact(id_contact: ServiceOrder['id_contact']): Promise<void> {
    const ask = (path: string) => dataOf(latestContact(server.get<Contact>(path)))
    let found = id_contact ? await ask(`/contact/query/${id_contact}`) : null
    if (!found && (!id_contact || (buying && found === null))) found = await ask('/contact/default')
    if (found !== undefined) contact.value = found
  }

  async function askLot(lot: ServiceOrder['order_ref']): Promise<void> {
    const [record, picture] = await Promise.all([
      dataOf(server.get<{ name_goods: string }>(`/anon/goods/getgoods/${lot}`)),
      dataOf(server.get<{ url_pic: string }>(`/anon/goods/first/pic/${lot}`)),
    ])
    name_goods.value = record?.name_goods ?? name_goods.value
    url_pic.value = picture?.url_pic ?? url_pic.value
  }

  async function load(): Promise<void> {
    fault.value = undefined
    const answer = await latest(askService(serv_id))
    if (answer?.res !== 's' || !answer.data) return void (fault.value = answer?.message || answer?.msg || '')
    order.value = answer.data
    void askContact(answer.data.id_contact)
    void askLot(answer.data.order_ref)
  }
  screen.on('show', load)

  return { serv_id, order, fault, name_goods, url_pic, contact, load }
}
