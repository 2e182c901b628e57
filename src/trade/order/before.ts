import type { Screen } from '../../shell/navigation'
import { type Answer, listOf, server } from '../../shell/server'
import type { Order } from './record'

// What is asked before an order is made, here and where a price is proposed.

/** The orders that the buyer has already made on a quotation. */
export const askOrdersOn = (id_quotation: number) =>
  server.get<Order[] | null>(`/icorder/orders/quotation/${id_quotation}`)

/** One of them that still waits to be paid, by its number: it comes first. `common/unpaid.vue` leads there. */
export const unpaidOf = (answer: Answer<Order[] | null>): string =>
  String(listOf(answer.data).findLast(({ state_order }) => state_order === 1)?.id_order ?? '')

/** Whether the seller's deposit covers an order of so many fen; 0: it doesn't. */
export const askDeposit = (id_saler: number, fen: number) =>
  server.get<number>(`/icorder/is/deposit/enough/${id_saler}/${fen}`)

/** Then the buyer decides. */
export const acceptRisk = (screen: Screen) => screen.ask('店铺押金不足，如果卖家违约无法获得足够赔偿！')
