import { ref, shallowReactive } from 'vue'
import { useLoad, useLookUp } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { toast } from '../../shell/over'
import { reasonOf } from '../../shell/server'
import { askBills, askFlows, askService } from '../api'
import type { Bill } from './record'

/** Everything that the company has moved at auctions: deposits, and all else. */
export function useFlows() {
  const screen = useScreen()
  /** What the servers say to who may not see the deposits: for him there are none. */
  const refused = ref<string>()
  const flows = useLoad(
    async () => {
      const answer = await askFlows()
      refused.value = answer?.response_status === 'NO_ROLE' ? reasonOf(answer) : undefined
      return refused.value === undefined ? answer : { ...answer, res: 's', data: [] }
    },
    { once: true, tell: 'toast' },
  )
  const bills = useLoad(
    async () => {
      const answer = await askBills()
      return answer && { ...answer, data: answer.data?.map((bill) => shallowReactive(bill)) }
    },
    { once: true, came: (all) => all.forEach(addService) },
  )

  const lookUp = useLookUp('aloud')
  /** What a service was, and for which lot: there may be hundreds, and none waits for another. */
  async function addService(bill: Bill): Promise<void> {
    if (bill.type_payment !== 1) return
    const answer = await lookUp(() => askService(bill.id_ref))
    bill.order_ref = answer?.data?.order_ref
    bill.id_serv = Number(answer?.data?.id_serv) || undefined
  }

  /** A service before the end leads to the lot; the pick-up after it, to the order. */
  function follow({ id_serv, order_ref }: Bill): void {
    if (id_serv !== 4) return screen.open('/moduleAuction/pages/goods/goods', { id: order_ref! })
    const flow = flows.data?.find((one) => String(one.id_goods_revision) === String(order_ref) && Number(one.id_order))
    if (flow) screen.open('/moduleAuction/pages/order/order', { id: flow.id_order })
    else toast('没有详情信息')
  }

  return { flows, bills, refused, follow }
}
