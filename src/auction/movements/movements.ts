import { ref, shallowReactive } from 'vue'
import { toast } from '../../shell/dialogs'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { useRetry } from '../../shell/retry'
import { errorTextOf } from '../../shell/server'
import { askBills, askDepositMovements, askService } from '../api'
import type { Bill } from './record'

/** Loads the company's payments at auctions: payments and refunds of deposits, and `bills` for all other payments. */
export function useMovements() {
  const screen = useScreen()
  /** Error text if the user isn't allowed to see deposits. The list of deposits is empty then. */
  const refused = ref<string>()
  const depositMovements = useLoad(
    async () => {
      const response = await askDepositMovements()
      refused.value = response?.response_status === 'NO_ROLE' ? errorTextOf(response) : undefined
      return refused.value === undefined ? response : { ...response, res: 's', data: [] }
    },
    { once: true, reportErrorTo: 'toast' },
  )
  const bills = useLoad(
    async () => {
      const response = await askBills()
      return response && { ...response, data: response.data?.map((bill) => shallowReactive(bill)) }
    },
    { once: true, onLoaded: (all) => all.forEach(addService) },
  )

  const retry = useRetry('aloud')
  /**
   * Loads the service for which a bill was paid, and adds the service's kind and lot to the bill. The requests for all
   * bills run in parallel, because there may be hundreds.
   */
  async function addService(bill: Bill): Promise<void> {
    if (bill.type_payment !== 1) return
    const response = await retry(() => askService(bill.id_ref))
    bill.order_ref = response?.data?.order_ref
    bill.id_serv = Number(response?.data?.id_serv) || undefined
  }

  /** Opens the lot for which a service was paid, or the lot's order if the service is a pick-up (`id_serv` 4). */
  function openBill({ id_serv, order_ref }: Bill): void {
    if (id_serv !== 4) return screen.open('/moduleAuction/pages/goods/goods', { id: order_ref! })
    const movement = depositMovements.data?.find(
      (one) => String(one.id_goods_revision) === String(order_ref) && Number(one.id_order),
    )
    if (movement) screen.open('/moduleAuction/pages/order/order', { id: movement.id_order })
    else toast('没有详情信息')
  }

  return { depositMovements, bills, refused, openBill }
}
