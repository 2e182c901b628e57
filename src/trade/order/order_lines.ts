import { shallowReactive } from 'vue'
import { useRetry } from '../../shell/retry'
import { listOf } from '../../shell/server'
import type { Quotation } from '../quotation/record'
import { askQuotation } from './api'
import type { Order, OrderLine } from './record'

/** A line with the quotation that it was ordered from. Until that is known its texts are open. */
export interface LoadedOrderLine extends OrderLine {
  order_details?: Quotation
}
export interface LoadedOrder extends Order {
  details: LoadedOrderLine[]
}

/**
 * Orders with what their lines are about. They wait `patience` milliseconds for that; what is slower comes into its place
 * later. Quotations never change, so each is read only once.
 */
export function useOrderLines(patience: number) {
  const retry = useRetry()
  const quotations = new Map<number, Promise<Quotation | undefined>>()

  function quotationOf(id: number): Promise<Quotation | undefined> {
    const known = quotations.get(id)
    if (known) return known
    const asked = retry(() => askQuotation(id)).then((response) => {
      if (response?.res === 's' && response.data) return response.data
      quotations.delete(id) // to be asked for again
    })
    quotations.set(id, asked)
    return asked
  }

  return async (orders: Order[]): Promise<LoadedOrder[]> => {
    const reading: Promise<unknown>[] = []
    const loaded = orders
      .filter((order) => order?.id_order)
      .map((order) => {
        const details = listOf(order.details).map((line) => {
          const shown = shallowReactive<LoadedOrderLine>({ ...line })
          reading.push(quotationOf(line.id_quotation).then((quotation) => (shown.order_details = quotation)))
          return shown
        })
        return { ...order, details }
      })
    await Promise.race([Promise.all(reading), new Promise((done) => setTimeout(done, patience))])
    return loaded
  }
}
