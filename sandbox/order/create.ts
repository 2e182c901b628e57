import type { Hono } from 'hono'
import type { OrderLine } from '../../src/trade/order/record'
import { orderableTier } from '../../src/trade/quotation/price_tiers'
import { addressesOf } from '../world/addresses'
import { proposalOf } from '../world/bargains'
import { carts } from '../world/carts'
import { enquiries } from '../world/enquiries'
import { createOrder } from '../world/order_transitions'
import { heldQuantityOf, trades } from '../world/orders'
import { accountOf, holderOf } from '../world/purses'
import { ok, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'

/** How an order comes into being, and what a buyer asks before he makes one. */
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
  /** A bare number: what paid orders already hold of a quotation. One that waits is counted by who asks. */
  app.get('/icorder/total/quantity/quotation/:id', (c) => ok(c, heldQuantityOf(world, Number(c.req.param('id')))))
  /** Another one: 0 when the seller's deposit would not cover an order of so many fen. */
  app.get('/icorder/is/deposit/enough/:seller/:fen', (c) =>
    ok(c, covers(Number(c.req.param('seller')), Number(c.req.param('fen'))) ? 1 : 0),
  )
  // A seller pays 3 % at most for breaking a contract.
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
      // Only who bargains names a price.
      const price = Number(sent.bargain) ? Number(line!.price) : (orderableTier(quotation, quantity)?.price ?? 0)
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
