import { isPriceProposed } from '../../src/trade/order/state'
import { piecesPerUnit, tierFor } from '../../src/trade/quotation/price_tiers'
import type { Bargain } from '../../src/trade/quotation/record'
import { enquiries, type KeptQuotation } from './enquiries'
import { market } from './market'
import { changeState, priceOrder } from './order_transitions'
import { HOUR, type Trade } from './orders'
import type { World } from './world'

/** Returns the record of a counter-offer. `b_price` and `b_qty` are 0 if the quotation already offers this price or quantity. */
export const proposalOf = ({ list }: KeptQuotation, price: number, qty: number): Bargain => ({
  price,
  qty,
  b_price: list.some((tier) => tier.price === price) ? 0 : price,
  b_qty: tierFor(list, qty) ? 0 : qty,
  s_price: 0,
  s_qty: 0,
})

const quotationOf = (world: World, { order }: Trade) =>
  world.data(enquiries).quotations.find(({ id }) => id === order.details[0]!.id_quotation)

/** Accepts a counter-offer at the seller's `price` and `quantity`, which may differ from the offer. Returns '' or an error text. */
export function agree(world: World, trade: Trade, price: number, quantity: number): string {
  const { order, bargain } = trade
  const line = order.details[0]!
  if (!bargain || !isPriceProposed(order)) return '订单状态已改变，请刷新后再试'
  if (!Number.isSafeInteger(quantity) || quantity < 1) return '采购数量应为整数'
  if (!Number.isSafeInteger(price) || price < 1) return '请填写价格'
  const listing = world.data(market).goods.find(({ id }) => id === line.id_goods)
  const pieces = quantity * piecesPerUnit(quotationOf(world, trade)?.qty_unit)
  if (!listing || pieces > listing.stock - listing.stock_withhold) return '库存不足'

  bargain.s_price = price === line.price ? 0 : price
  bargain.s_qty = quantity === line.quantity ? 0 : quantity
  Object.assign(line, { price, quantity })
  order.ltm_pay_end = world.now() + 48 * HOUR
  priceOrder(world, trade)
  changeState(world, trade, 'agreed')
  return ''
}

/**
 * Responds to a counter-offer on behalf of an inactive seller. From 95 % of the quoted price on, he accepts the offered price. From
 * 80 % on, he agrees to the average of both prices. Lower offers get no response.
 */
export function answerProposal(world: World, trade: Trade): void {
  const { price, quantity } = trade.order.details[0]!
  const { list = [], price: headline = price } = quotationOf(world, trade) ?? {}
  const offered = tierFor(list, quantity)?.price ?? headline
  if (price >= offered * 0.95) agree(world, trade, price, quantity)
  else if (price >= offered * 0.8) agree(world, trade, Math.round((price + offered) / 2), quantity)
}
