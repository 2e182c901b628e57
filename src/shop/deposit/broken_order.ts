import { askObjections, askRefund } from '../../aftersales/api'
import { open, type Screen } from '../../shell/navigation'
import { askOrder } from '../../trade/order/api'
import type { Dispute, Order } from '../../trade/order/record'
import { type EarlierState, earlierState } from '../../trade/order/state'

type Broken = Pick<Order, 'id_order' | 'state_order' | 'type_pay'> & { state_saller?: number }

const FOLDER = '/moduleIC/pages/goods/'
const NOTHING = '该订单暂无可查看的详情'

/** The seller's screen for an order that cost him a part of his deposit; none: there is nothing to open. */
export function screenOf(order: Broken) {
  const { state_saller, type_pay } = order
  const state = earlierState(order)
  const is = (...names: EarlierState[]) => !!state && names.includes(state)
  const unsent = is('paid', 'cancelledBySeller', 'refusedBySeller')
  if (is('late', 'notShipped') || (unsent && state_saller === 1)) return `${FOLDER}ship_seller`
  if (is('shipped', 'disputed', 'heard', 'handled', 'terminated')) return `${FOLDER}wait_receipt_seller`
  if (is('received', 'claimed') && type_pay === 1) return `${FOLDER}receive_payment_seller`
  if (is('received', 'claimed') && type_pay === 2) return `${FOLDER}end_order_seller`
  if (is('finished', 'arbitrating', 'arbitrated')) return `${FOLDER}end_order_seller`
  if (is('returnAsked')) return `${FOLDER}wait_agree_seller`
  if (is('returnAgreed')) return `${FOLDER}wait_goods_seller`
  if (is('returnSent') && type_pay !== 1) return `${FOLDER}wait_return_receipt_seller`
  if (is('returned')) return `${FOLDER}return_end_seller`
}

/** Finds out what a broken order opens; nothing when that has been said, or when there is nothing. */
export async function findBroken(screen: Screen, id_order: number | string): Promise<(() => void) | undefined> {
  const answer = await askOrder('seller', String(id_order))
  if (!screen.took(answer)) return undefined
  const order: Broken | undefined = answer.data
  const id = order?.id_order ?? id_order
  const state = earlierState(order)
  if (state === 'returnSent' && order!.type_pay === 1) return findRefund(screen, id)
  if (state === 'disputedBySeller') return findDisputes(screen, id)
  const path = order && screenOf(order)
  if (path) return () => screen.open(path, { id })
  screen.banner(NOTHING)
}

/** Goods paid by transfer are on their way back: it counts how far their refund has come. */
async function findRefund(screen: Screen, id: number | string) {
  const answer = await askRefund(String(id))
  if (!screen.took(answer)) return undefined
  const { data } = answer
  if (!data) return () => screen.open(`${FOLDER}wait_return_receipt_seller`, { id })
  const path =
    data.state_payment <= 2 ? (`${FOLDER}return_price_seller` as const) : (`${FOLDER}return_end_seller` as const)
  return () => screen.replace(path, { id })
}

/** One screen for each dispute, the last one on top. */
async function findDisputes(screen: Screen, id: number | string) {
  const answer = await askObjections(String(id))
  if (!screen.took(answer)) return undefined
  const disputes = (answer.data ?? []) as (Dispute & { id_order: string })[]
  if (!disputes.length) return void screen.banner(NOTHING)
  return () => {
    for (const { type, id_order } of disputes)
      open(`${FOLDER}${type === 2 ? 'wait_agree_seller' : 'wait_return_receipt_seller'}`, { id: id_order })
  }
}
