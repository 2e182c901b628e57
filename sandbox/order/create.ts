import type { Hono } from 'hono'
import type { OrderLine } from '../../src/trade/order/record'
import { wholePackageTier } from '../../src/trade/quotation/price_tiers'
import { addressesOf } from '../world/addresses'
import { proposalOf } from '../world/bargains'
import { carts } from '../world/carts'
import { enquiries } from '../world/enquiries'
import { createOrder } from '../world/order_transitions'
import { heldQuantityOf, trades } from '../world/orders'
import { accountOf, holderOf } from '../world/purses'
import { ok, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'

/** Routes for creating an order, and for the data with which the app checks a new order. */
export function orderCreationRoutes(app: Hono, world: World): void {
  app.get('/icorder/orders/quotation/:id', (c) =>
    withSignedIn(c, world, (person) => {
      const orders = world.data(trades).map(({ order }) => order)
      const id = Number(c.req.param('id'))
      return ok(
        c,
        orders.filter((order) => order.id_buyer === holderOf(person) && order.details[0]!.id_quotation === id),
      )
    }),
  )
  /** Returns the total quantity of the paid orders for a quotation. The app itself adds the quantity of a new order. */
  app.get('/icorder/total/quantity/quotation/:id', (c) => ok(c, heldQuantityOf(world, Number(c.req.param('id')))))
  /** Returns 1 if the seller's deposit is high enough for an order of this amount (in fen), otherwise 0. */
  app.get('/icorder/is/deposit/enough/:seller/:fen', (c) =>
    ok(c, covers(Number(c.req.param('seller')), Number(c.req.param('fen'))) ? 1 : 0),
  )
  // The deposit must cover the highest penalty that a seller can get: 3 % of the order's amount.
  const covers = (seller: number, fen: number) =>
    world.companies.has(seller) && accountOf(world, seller).deposit >= fen * 0.03

  app.post('/icorder/create', async (c) => {
    const sent = await requestFieldsOf(c)
    return withSignedIn(c, world, (buyer) => {
      const [line] = (sent.details ?? []) as Partial<OrderLine>[]
      const quotation = world.data(enquiries).quotations.find(({ id }) => id === line?.id_quotation)
      const to = addressesOf(world, buyer).find(({ id }) => id === Number(sent.id_addr_goods))
      if (!quotation) return refuseWith(c, '报价单不存在')
      if (!to) return refuseWith(c, '请选择收货地址')
      const quantity = Number(line!.quantity)
      // A counter-offer contains the buyer's own price. Other orders use the quotation's price for their quantity.
      const price = Number(sent.bargain) ? Number(line!.price) : (wholePackageTier(quotation, quantity)?.price ?? 0)
      if (!Number(sent.flag_force) && !covers(quotation.id_company, (price * quantity) / 100))
        return refuseWith(c, '店铺押金不足')

      const bargain = Number(sent.bargain) ? proposalOf(quotation, price, quantity) : undefined
      const trade = createOrder(world, { buyer, quotation, quantity, to, bargain })
      if (typeof trade === 'string') return refuseWith(c, trade)
      const cart = world.data(carts).get(holderOf(buyer)) ?? []
      world.data(carts).set(
        holderOf(buyer),
        cart.filter(({ id }) => id !== quotation.id),
      )
      return ok(c, { id_order: trade.order.id_order })
    })
  })
}
