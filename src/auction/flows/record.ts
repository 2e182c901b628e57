import { shallowReactive, shallowRef } from 'vue'
import { useScreen } from '../../shell/navigation'
import { toast } from '../../shell/over'
import { listOf, server } from '../../shell/server'
import { KINDS } from '../service/kinds'

/** A deposit that was paid (2) or given back (1). Amounts are in 1/1,000 yuan. */
export interface Flow {
  /** Its number. */
  id_ref: number | string
  id_deposit: number | string
  type: number
  sub_type?: number
  money: number
  ltm_create: number
  id_order: number | string
  id_goods_revision: number | string
  /** 2 done, another one under way. */
  state_refund?: number
}

/** Something else that was paid: a platform service (1), or what `payment_dec` says. */
export interface Bill {
  id_payment: number | string
  id_ref: number | string
  type_payment: number
  payment_dec?: string
  money: number
  ltm_pay: number
  /** Of a service: its kind, and the lot that it belongs to. */
  id_serv?: number
  order_ref?: number | string
}

export interface LogEntry {
  ltm_create: number
  comment: string
  /** The bank's own number; "0" for none. */
  id_ref?: number | string
}

/** Money that came in counts up. */
export const signedAmount = ({ type, money }: Pick<Flow, 'type' | 'money'>): number =>
  Number(type) === 1 ? money : -money

/** What a bill is for; nothing as long as its service isn't known. */
export function purposeOf({
  type_payment,
  payment_dec = '',
  id_serv = 0,
}: Bill): { badge: string; text: string } | undefined {
  if ([2, 3].includes(Number(type_payment))) return { badge: '其', text: payment_dec }
  const service = KINDS[id_serv]
  return service && { badge: service.badge, text: `${service.name}服务` }
}

/** Everything that the company has moved at auctions. Nothing stands there until it has been read. */
export function useFlows() {
  const screen = useScreen()
  const flows = shallowRef<Flow[]>()
  const bills = shallowRef<Bill[]>()
  /** What the servers say to who may not see the flows: for him there are none. */
  const refused = shallowRef<string>()

  async function readFlows(): Promise<void> {
    const answer = await server.get<Flow[]>('/trade/get/payments')
    const closed = answer?.response_status === 'NO_ROLE'
    refused.value = closed ? (answer.message ?? '') : undefined
    if (closed || answer?.res === 's') flows.value = listOf(answer.data)
    else if (answer?.msg) toast(answer.msg)
  }

  async function readBills(): Promise<void> {
    const answer = await server.get<Bill[]>('/payment/list')
    if (answer?.res === 'f') screen.banner(answer.msg)
    if (answer?.res !== 's') return
    bills.value = listOf(answer.data).map((bill) => shallowReactive(bill))
    for (const bill of bills.value) void addService(bill)
  }

  /** What a service was, and for which lot: there may be hundreds, and none waits for another. */
  async function addService(bill: Bill): Promise<void> {
    if (Number(bill.type_payment) !== 1) return
    const answer = await server.get<Pick<Bill, 'id_serv' | 'order_ref'>>(`/serv/${bill.id_ref}/order`)
    if (answer?.res === 'f') screen.banner(answer.msg)
    bill.order_ref = answer?.data?.order_ref
    bill.id_serv = Number(answer?.data?.id_serv) || undefined
  }

  /** A service before the end leads to the lot; the pick-up after it, to the order. */
  function follow({ id_serv, order_ref }: Bill): void {
    if (id_serv !== 4) return screen.open('/moduleAuction/pages/goods/goods', { id: order_ref! })
    const flow = flows.value?.find((one) => String(one.id_goods_revision) === String(order_ref) && Number(one.id_order))
    if (flow) screen.open('/moduleAuction/pages/order/order', { id: flow.id_order })
    else toast('没有详情信息')
  }

  return { flows, bills, refused, readFlows, readBills, follow }
}
