import type { Hono } from 'hono'
import type { InvoiceDetails } from '../../src/trade/order/record'
import { makeStateCheck } from '../../src/trade/order/state'
import { withTrade } from '../order/orders'
import { isPicture, keepFile } from '../order/pictures'
import { notifySides } from '../world/order_transitions'
import { type Trade, trades } from '../world/orders'
import { holderOf } from '../world/purses'
import { ok, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'

/**
 * Service fees for which companies have already requested an invoice, in fen, keyed by company id. The negative amount
 * gives the test user "seller" (company 2102) fees without an invoice, because his gold store pays no new fees.
 */
const invoiced = () => new Map([[2102, -126_550]])

/**
 * Adds the routes for invoices: from sellers to buyers for orders, and from the platform to sellers for its service
 * fees.
 */
export function invoiceRoutes(app: Hono, world: World): void {
  /**
   * Returns the service fees for which a seller hasn't requested an invoice yet, in fen. Counts only orders for which
   * he has been paid.
   */
  const openFees = (company: number) =>
    world
      .data(trades)
      .filter(
        ({ order, ruling }) =>
          order.id_saler === company && (makeStateCheck('finished')(order) || ruling?.refund_to === 2),
      )
      .reduce((sum, { order }) => sum + order.serv_fee, -(world.data(invoiced).get(company) ?? 0))

  app.get('/icorder/tax/:id/detail', (c) => withTrade(c, world, ({ tax }) => ok(c, tax ?? null)))
  app.post('/icorder/tax/create/detail', async (c) => {
    const { type_tax, id_order, name_company, tel, tax_no, bank, bank_no, addr_company } = await requestFieldsOf(c)
    const given = { name_company, tel, tax_no, bank, bank_no, addr_company } as Omit<InvoiceDetails, 'id' | 'money'>
    if (Object.values(given).some((text) => !text || typeof text !== 'string')) return refuseWith(c, '开票资料不完整')
    if (Number(type_tax) === 1) {
      return withTrade(
        c,
        world,
        (trade, side) => {
          if (side !== 'buyer' || Number(trade.order.details[0]!.has_tax) !== 1) return refuseWith(c, '该订单不能开票')
          if (trade.tax?.tax_file) return refuseWith(c, '卖家已开具发票')
          trade.tax = { ...given, id: world.newId(), money: trade.order.money_order, tax_file: '', type_tax_file: 0 }
          notifySides(world, trade, 'seller', '买家申请开票')
          playSeller(trade)
          return ok(c)
        },
        id_order,
      )
    }
    return withSignedIn(c, world, (person) => {
      const company = holderOf(person)
      const fees = openFees(company)
      if (!fees) return refuseWith(c, '暂无可开票金额')
      const invoicedFees = world.data(invoiced)
      invoicedFees.set(company, (invoicedFees.get(company) ?? 0) + fees)
      return ok(c)
    })
  })

  /** Sends the sum of the service fees without an invoice. This response reports success in `msg` instead of `res`. */
  app.get('/icorder/tax/service/money', (c) =>
    withSignedIn(c, world, (person) => c.json({ msg: 's', data: openFees(holderOf(person)) })),
  )

  app.post('/icorder/tax/upload/tax/:id', async (c) => {
    const { img } = await c.req.parseBody()
    // The real servers send this JSON response with the content type text/plain, so the sandbox does too.
    const response = withTrade(c, world, (trade, side) => {
      if (side !== 'seller' || !trade.tax) return refuseWith(c, '等待买家填写开票资料')
      if (!isPicture(img)) return refuseWith(c, '请上传图片')
      deliver(trade, keepFile(world, img), 2)
      return ok(c)
    })
    return c.text(await response.text())
  })
  app.get('/icorder/tax/upload/tax/link/:record', (c) => {
    const trade = world.data(trades).find(({ tax }) => tax?.id === Number(c.req.param('record')))
    return withTrade(
      c,
      world,
      (ownTrade, side) => {
        const link = c.req.query('tax_link')
        if (side !== 'seller' || !link) return refuseWith(c, '请上传电子发票链接')
        deliver(ownTrade, link, 1)
        return ok(c)
      },
      trade?.order.id_order,
    )
  })

  /**
   * Stores the seller's invoice for an order, and replaces an earlier one. `type_tax_file`: 1 for a link, 2 for a
   * picture.
   */
  function deliver(trade: Trade, tax_file: string, type_tax_file: 1 | 2): void {
    Object.assign(trade.tax!, { tax_file, type_tax_file })
    notifySides(world, trade, 'buyer', '卖家已开具发票')
  }

  function playSeller(trade: Trade): void {
    const { order, tax } = trade
    const open = () => trade.tax === tax && !tax!.tax_file
    const act = () => deliver(trade, 'https://kalvo.test/invoice.pdf', 1)
    world.actWhenInactive(order.id_saler, order.id_buyer, 15_000, open, act)
  }
}
