import { showConfirm } from '../../shell/dialogs'
import type { Screen } from '../../shell/navigation'
import { type ApiResponse, listOf } from '../../shell/server'
import type { Order } from './record'
import { isUnpaid } from './state'

// What is asked before an order is made, here and where a price is proposed.

/** One of them that still waits to be paid, by its number: it comes first. `common/unpaid_order_notice.vue` leads there. */
export const findUnpaidOrder = (response: ApiResponse<Order[] | null>): string =>
  String(listOf(response.data).findLast(isUnpaid)?.id_order ?? '')

/** Then the buyer decides. */
export const confirmLowDeposit = (screen: Screen) =>
  screen.ifStillHere(showConfirm('店铺押金不足，如果卖家违约无法获得足够赔偿！'))
