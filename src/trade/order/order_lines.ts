import { shallowReactive } from 'vue'
import { useRetry } from '../../shell/retry'
import { listOf } from '../../shell/server'
import type { Quotation } from '../quotation/record'
import { askQuotation } from './api'
import type { Order, OrderLine } from './record'

/** An order line. `order_details` is the quotation for it, which has the part number; undefined until it is loaded. */
export interface LoadedOrderLine extends OrderLine {
  order_details?: Quotation
}
export interface LoadedOrder extends Order {
  details: LoadedOrderLine[]
}

/**
 * Returns a function that adds to each order line its quotation. The function waits at most `maxWaitMs` for the
 * quotations; later ones appear on the screen when they arrive. Quotations never change, so each is loaded only once.
 */
export function useLineQuotations(maxWaitMs: number) {
  const retry = useRetry()
  const quotations = new Map<number, Promise<Quotation | undefined>>()

  function quotationOf(id: number): Promise<Quotation | undefined> {
    const known = quotations.get(id)
    if (known) return known
    const loading = retry(() => askQuotation(id)).then((response) => {
      if (response?.res === 's' && response.data) return response.data
      quotations.delete(id) // so that the next call tries again
    })
    quotations.set(id, loading)
    return loading
  }

  return async (orders: Order[]): Promise<LoadedOrder[]> => {
    const pending: Promise<unknown>[] = []
    const loaded = orders
      .filter((order) => order?.id_order)
      .map((order) => {
        const details = listOf(order.details).map((line) => {
          const shown = shallowReactive<LoadedOrderLine>({ ...line })
          pending.push(quotationOf(line.id_quotation).then((quotation) => (shown.order_details = quotation)))
          return shown
        })
        return { ...order, details }
      })
    await Promise.race([Promise.all(pending), new Promise((done) => setTimeout(done, maxWaitMs))])
    return loaded
  }
}
