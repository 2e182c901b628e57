import { listOf } from '../../shell/server'
import { askEnquiryOf, askQuotation } from '../../trade/order/api'
import type { LoadedTrade } from '../../trade/order/order'
import type { LoadedOrder } from '../../trade/order/order_lines'
import { piecesPerUnit } from '../../trade/quotation/price_tiers'
import { askOrderedQuantity } from '../api'

/**
 * Sets `flag_aboveq` on an unpaid order that exceeds the quantity in the buyer's enquiry. The buyer's paid orders for
 * the same quotation count too.
 */
export async function markExcessOrder(trade: LoadedTrade, order: LoadedOrder): Promise<void> {
  const { id_quotation, quantity, order_details } = order.details[0]!
  const quotation = order_details ?? (await askQuotation(id_quotation))?.data
  const id_line = quotation?.id_enquiry_detail
  if (!id_line || order.flag_aboveq) return
  const [enquiry, ordered] = await Promise.all([askEnquiryOf(id_line), askOrderedQuantity(id_quotation)])
  const wanted = listOf(enquiry?.data?.details).find(({ id }) => id === id_line)?.count
  const all = (Number(quantity) + (Number(ordered?.data) || 0)) * piecesPerUnit(quotation.qty_unit)
  if (trade.order === order && all > Number(wanted)) trade.order = { ...order, flag_aboveq: 1 }
}
