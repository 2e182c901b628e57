import { ref, shallowReactive } from 'vue'
import { toast } from '../../shell/dialogs'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { useRetry } from '../../shell/retry'
import { errorTextOf } from '../../shell/server'
import { askBills, askDepositMovements, askService } from '../api'
import type { Bill } from './record'

/** Everything that the company has moved at auctions: deposits, and all else. */
export function useMovements() {
  const screen = useScreen()
  /** What the servers say to who may not see the deposits: for him there are none. */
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
  /** What a service was, and for which lot: there may be hundreds, and none waits for another. */
  async function addService(bill: Bill): Promise<void> {
    if (bill.type_payment !== 1) return
    const response = await retry(() => askService(bill.id_ref))
    bill.order_ref = response?.data?.order_ref
    bill.id_serv = Number(response?.data?.id_serv) || undefined
  }

  /** A service before the end leads to the lot; the pick-up after it, to the order. */
  function openBill({ id_serv, order_ref }: Bill): void {
    if (id_serv !== 4) return screen.open('/moduleAuction/pages/goods/goods', { id: order_ref! })
    const flow = depositMovements.data?.find(
      (one) => String(one.id_goods_revision) === String(order_ref) && Number(one.id_order),
    )
    if (flow) screen.open('/moduleAuction/pages/order/order', { id: flow.id_order })
    else toast('没有详情信息')
  }

  return { depositMovements, bills, refused, openBill }
}
