import { askQuotation } from '../../trade/order/api'
import { shallowReactive } from 'vue'
import type { Quotation } from '../../trade/quotation/record'
import { type LoadedLine, type LoadedOrder } from '../../trade/order/order'
import type { Order } from '../../trade/order/record'
import { listOf } from '../../shell/server'

/** How long cards wait for their part numbers before they show without. */
const PATIENCE = 500

/** Makes orders ready for a list. Quotations never change, so each is read only once. */
export function useCards() {
  const quotations = new Map<number, Promise<Quotation | undefined>>()

  function quotationOf(id: number): Promise<Quotation | undefined> {
    const known = quotations.get(id)
    if (known) return known
    const asked = askQuotation(id).then((answer) => {
      if (answer?.res === 's' && answer.data) return answer.data
      quotations.delete(id) // to be asked for again
    })
    quotations.set(id, asked)
    return asked
  }

  return async (orders: Order[]): Promise<LoadedOrder[]> => {
    const reading: Promise<unknown>[] = []
    const cards = orders
      .filter((order) => order?.id_order)
      .map((order) => {
        const details = listOf(order.details).map((line) => {
          const shown = shallowReactive<LoadedLine>({ ...line })
          reading.push(quotationOf(line.id_quotation).then((quotation) => (shown.order_details = quotation)))
          return shown
        })
        return { ...order, details }
      })
    await Promise.race([Promise.all(reading), new Promise((done) => setTimeout(done, PATIENCE))])
    return cards
  }
}
