import { showConfirm } from '../../shell/dialogs'
import type { Screen } from '../../shell/navigation'
import { type ApiResponse, listOf } from '../../shell/server'
import type { Order } from './record'
import { isUnpaid } from './state'

// Checks before the buyer creates an order, at the quoted price or with a counter-offer.

/**
 * Returns the number of an unpaid order among the buyer's orders for a quotation, or an empty text. The buyer must pay
 * that order before he can order again; `common/unpaid_order_notice.vue` opens the order for him.
 */
export const findUnpaidOrder = (response: ApiResponse<Order[] | null>): string =>
  String(listOf(response.data).findLast(isUnpaid)?.id_order ?? '')

/** Warns the buyer that the seller's deposit doesn't cover the order, and asks whether he wants to order anyway. */
export const confirmLowDeposit = (screen: Screen) =>
  screen.ifStillHere(showConfirm('店铺押金不足，如果卖家违约无法获得足够赔偿！'))
