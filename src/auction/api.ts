import { type Answer, type Options, server } from '../shell/server'
import type { AuctionOrder } from './order/record'
import { isWon } from './order/states'

/** How everything about an order is asked for and sent. */
export const FORM: Options = { header: 'cookie', type: 'form' }

export const askAuctionOrder = (id_order: number | string) =>
  server.get<AuctionOrder | null>(`/trade/get/order/${id_order}`, {}, FORM)

/**
 * The buyer stands by what he has won, now that his fee is paid; unless he has done so already, perhaps on another device.
 * False while that can't be known. A refusal is told by `took`, and his to try again.
 */
export async function confirmWon(
  id_order: number | string,
  took: (answer: Answer | undefined) => boolean,
): Promise<boolean> {
  const order = await askAuctionOrder(id_order)
  if (!took(order)) return false
  if (!isWon(order?.data?.state_flow)) return true
  const answer = await server.post('/buyers/order/confirm', { id_order }, FORM)
  return took(answer) || !!answer
}
