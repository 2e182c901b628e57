import type { Dispute, Order } from '../../trade/order/record'
import type { Screen } from '../../shell/navigation'
import { listOf, server } from '../../shell/server'

type Broken = Pick<Order, 'id_order' | 'state_order' | 'type_pay'> & { state_saller?: number }

const FOLDER = '/moduleIC/pages/goods/'
const NOTHING = '该订单暂无可查看的详情'

/** The seller's screen for an order that cost him a part of his deposit; none: there is nothing to open. */
export function screenOf({ state_order, state_saller, type_pay }: Broken) {
  const is = (...states: number[]) => states.includes(state_order)
  if (is(9, -19) || (is(3, -2, -11) && state_saller === 1)) return `${FOLDER}ship_seller`
  if (is(4, 12, 13, -4, 41)) return `${FOLDER}wait_receipt_seller`
  if (is(5, 6) && type_pay === 1) return `${FOLDER}receive_payment_seller`
  if (is(7, -5, -51) || (is(5, 6) && type_pay === 2)) return `${FOLDER}end_order_seller`
  if (is(42)) return `${FOLDER}wait_agree_seller`
  if (is(43)) return `${FOLDER}wait_goods_seller`
  if (is(44) && type_pay !== 1) return `${FOLDER}wait_return_receipt_seller`
  if (is(45)) return `${FOLDER}return_end_seller`
}

/** Finds out what a broken order opens; nothing when that has been said, or when there is nothing. */
export async function findBroken(screen: Screen, id_order: number | string): Promise<(() => void) | undefined> {
  const answer = await server.get<Broken>(`/icorder/saler/${id_order}`)
  if (!screen.took(answer)) return undefined
  const order = answer.data
  const id = order?.id_order ?? id_order
  if (order?.state_order === 44 && order.type_pay === 1) return findRefund(screen, id)
  if (order?.state_order === 46) return findDisputes(screen, id)
  const path = order && screenOf(order)
  if (path) return () => screen.open(path, { id })
  screen.banner(NOTHING)
}

/** Goods paid by transfer are on their way back: it counts how far their refund has come. */
async function findRefund(screen: Screen, id: number | string) {
  const answer = await server.get<{ state_payment: number }>(`/icorder/bank/payment/${id}`)
  if (!screen.took(answer)) return undefined
  const { data } = answer
  if (!data) return () => screen.open(`${FOLDER}wait_return_receipt_seller`, { id })
  const path =
    data.state_payment <= 2 ? (`${FOLDER}return_price_seller` as const) : (`${FOLDER}return_end_seller` as const)
  return () => screen.replace(path, { id })
}

/** One screen for each dispute, the last one on top. */
async function findDisputes(screen: Screen, id: number | string) {
  const answer = await server.get<(Dispute & { id_order: string })[]>(`/icorder/dispute/get/saler/${id}`)
  if (!screen.took(answer)) return undefined
  const disputes = listOf(answer.data)
  if (!disputes.length) return void screen.banner(NOTHING)
  return () => {
    for (const { type, id_order } of disputes)
      screen.open(`${FOLDER}${type === 2 ? 'wait_agree_seller' : 'wait_return_receipt_seller'}`, { id: id_order })
  }
}
