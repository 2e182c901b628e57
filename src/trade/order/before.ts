import type { Screen } from '../../shell/navigation'
import { ask } from '../../shell/over'
import { type Answer, listOf } from '../../shell/server'
import type { Order } from './record'
import { isUnpaid } from './state'

// What is asked before an order is made, here and where a price is proposed.

/** One of them that still waits to be paid, by its number: it comes first. `common/unpaid.vue` leads there. */
export const unpaidOf = (answer: Answer<Order[] | null>): string =>
  String(listOf(answer.data).findLast(isUnpaid)?.id_order ?? '')

/** Then the buyer decides. */
export const acceptRisk = (screen: Screen) => screen.here(ask('店铺押金不足，如果卖家违约无法获得足够赔偿！'))
