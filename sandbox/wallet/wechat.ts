import type { Hono } from 'hono'
import { addPayment, settlePayment, wechatPayments } from '../world/bills'
import { ok, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'
import { addBoughtBeans } from './beans'

/**
 * Routes for WeChat payments, with which users buy everything from the platform, such as memberships, plans and coins.
 */
export function wechatPayRoutes(app: Hono, world: World): void {
  const paymentOf = (id: unknown) => world.data(wechatPayments).get(String(id))

  app.post('/payment/create/:kind{.+}/payment', async (c) => {
    const { id_ref } = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      const payment = addPayment(world, person, c.req.param('kind'), id_ref)
      return payment ? ok(c, payment) : refuseWith(c, '购买记录不存在')
    })
  })
  app.post('/wechat/pay/getapp', async (c) => {
    const { out_trade_no, body } = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      const known = paymentOf(out_trade_no)
      if (known?.bill.buyer !== person) return refuseWith(c, '支付单不存在')
      if (known.payment.state_pay === 2) return refuseWith(c, '该支付单已支付')
      if (known.bill.open?.() === false) return refuseWith(c, '该订单已支付或已关闭，请勿重复支付')
      if (!body) return refuseWith(c, '请填写商品名称')
      return ok(c, {
        appid: 'wx-sandbox',
        nonce_str: 'n1',
        mch_id: '1900',
        prepay_id: String(out_trade_no),
        time: Math.floor(world.now() / 1_000),
        sign: 's',
      })
    })
  })
  app.post('/sandbox/paid/:id', (c) => {
    settlePayment(world, c.req.param('id'))
    addBoughtBeans(world, c.req.param('id'))
    return ok(c)
  })
  app.get('/wechat/pay/query/:kind{.+}', (c) =>
    withSignedIn(c, world, () => {
      const payment = paymentOf(c.req.query('out_trade_no'))?.payment
      return ok(c, payment?.state_pay === 2 ? payment : undefined) // no `data` while the payment is unpaid
    }),
  )
  app.get('/payment/get/:id', (c) =>
    withSignedIn(c, world, (person) => {
      const known = paymentOf(c.req.param('id'))
      if (known?.bill.buyer !== person) return refuseWith(c, '支付单不存在')
      if (known.payment.state_pay === 2) known.read = true
      return ok(c, known.payment)
    }),
  )
  /** Stands in for the web service that returns the caller's public IP address. */
  app.get('/public/address', (c) => c.json({ query: '203.0.113.7' }))
}
