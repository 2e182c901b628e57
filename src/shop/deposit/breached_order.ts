import { askRefund, askSellerDisputes } from '../../aftersales/api'
import { openScreen, type Screen } from '../../shell/navigation'
import { askOrder } from '../../trade/order/api'
import type { Dispute, Order } from '../../trade/order/record'
import { type LegacyState, legacyState } from '../../trade/order/state'

type BreachedOrder = Pick<Order, 'id_order' | 'state_order' | 'type_pay'> & { state_saller?: number }

const FOLDER = '/moduleIC/pages/goods/'
const NOTHING = '该订单暂无可查看的详情'

/**
 * Returns the path of the screen that shows this order to its seller, or undefined if there is none. The seller has
 * breached the order, and lost a part of his deposit for it.
 */
export function sellerScreenOf(order: BreachedOrder) {
  const { state_saller, type_pay } = order
  const state = legacyState(order)
  const is = (...names: LegacyState[]) => !!state && names.includes(state)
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

/** Returns a function that opens the screen for a breached order, or undefined after showing why there is none. */
export async function findOrderScreen(screen: Screen, id_order: number | string): Promise<(() => void) | undefined> {
  const response = await askOrder('seller', String(id_order))
  if (!screen.checkSuccess(response)) return undefined
  const order: BreachedOrder | undefined = response.data
  const id = order?.id_order ?? id_order
  const state = legacyState(order)
  if (state === 'returnSent' && order!.type_pay === 1) return findRefund(screen, id)
  if (state === 'disputedBySeller') return findDisputes(screen, id)
  const path = order && sellerScreenOf(order)
  if (path) return () => screen.open(path, { id })
  screen.showBanner(NOTHING)
}

/**
 * Returns a function that opens the screen for a returned order that was paid by bank transfer. Which screen it is
 * depends on the state of the refund.
 */
async function findRefund(screen: Screen, id: number | string) {
  const response = await askRefund(String(id))
  if (!screen.checkSuccess(response)) return undefined
  const { data } = response
  if (!data) return () => screen.open(`${FOLDER}wait_return_receipt_seller`, { id })
  const path =
    data.state_payment <= 2 ? (`${FOLDER}return_price_seller` as const) : (`${FOLDER}return_end_seller` as const)
  return () => screen.replace(path, { id })
}

/** Returns a function that opens one screen for each dispute about the order. The screen of the last one is on top. */
async function findDisputes(screen: Screen, id: number | string) {
  const response = await askSellerDisputes(String(id))
  if (!screen.checkSuccess(response)) return undefined
  const disputes = (response.data ?? []) as (Dispute & { id_order: string })[]
  if (!disputes.length) return void screen.showBanner(NOTHING)
  return () => {
    for (const { type, id_order } of disputes)
      openScreen(`${FOLDER}${type === 2 ? 'wait_agree_seller' : 'wait_return_receipt_seller'}`, { id: id_order })
  }
}
