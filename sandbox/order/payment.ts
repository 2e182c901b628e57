import type { Context, Hono } from 'hono'
import { mayPay } from '../../src/trade/order/state'
import { addressesOf } from '../world/addresses'
import { resultOf, transactionOf } from '../world/bank'
import { confirmPayment, ensureBalance, isPaying, purchaseOf } from '../world/order_transitions'
import type { Trade } from '../world/orders'
import { paymentOf, payOrder } from '../world/payments'
import { ok, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'
import { withTrade } from './orders'

/** Routes for paying an order. For a payment by card, `wallet/account.ts` checks the SMS code (`/zjpay/pay/sms`). */
export function orderPaymentRoutes(app: Hono, world: World): void {
  /** Calls `run` with the buyer's order if it can be paid and the bank isn't processing a payment. */
  const withUnpaid = (c: Context, run: (trade: Trade) => Response, id?: unknown) =>
    withTrade(
      c,
      world,
      (trade, side) => {
        if (side !== 'buyer' || !mayPay(trade.order)) return refuseWith(c, '订单状态已改变，请刷新后再试')
        return isPaying(world, trade) ? refuseWith(c, '银行正在处理付款，请稍后再试') : run(trade)
      },
      id ?? c.req.param('id'),
    )

  app.post('/icorder/pay/:id', async (c) => {
    const { paymentWay, bindingTxSN, payPwd } = await requestFieldsOf(c)
    return withSignedIn(c, world, ({ pay_password }) =>
      withUnpaid(c, (trade) => {
        if (!pay_password) return refuseWith(c, '请先设置支付密码')
        if (payPwd !== pay_password) return refuseWith(c, '支付密码错误')
        const way = { paymentWay: String(paymentWay), bindingTxSN: String(bindingTxSN) }
        const started = payOrder(world, purchaseOf(trade), way, () => confirmPayment(world, trade))
        if (typeof started !== 'string') return ok(c, resultOf(started))
        const { id_buyer, money_order } = trade.order
        // If the balance was too low, the sandbox tops it up after the user has read the error, so that a retry works.
        world.after(3_000, () => ensureBalance(world, id_buyer, 'balance', money_order))
        return refuseWith(c, started)
      }),
    )
  })
  /** Allows a new payment after a failed one. The real servers may change the order's number; the sandbox keeps it. */
  app.get('/icorder/repay/:id', (c) => withUnpaid(c, ({ order: { id_order } }) => ok(c, { id_order })))
  app.get('/icorder/paystate/:id', (c) =>
    withTrade(c, world, ({ order }) => {
      const entry = paymentOf(world, order.id_order)?.entry
      const transaction = entry && transactionOf(world, entry.txSN ?? entry.id)
      return ok(c, transaction ? resultOf(transaction) : { code: '-1' })
    }),
  )

  app.post('/icorder/update', async (c) => {
    const { id_order, id_addr_goods } = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) =>
      withUnpaid(
        c,
        ({ order }) => {
          const to = addressesOf(world, person).find(({ id }) => id === Number(id_addr_goods))
          if (!to) return refuseWith(c, '收货地址不存在')
          const taxed = order.details.some(({ has_tax }) => has_tax)
          if (taxed && /^(71|81|82|99)/.test(to.id_division)) return refuseWith(c, '含税商品只能寄往中国大陆')
          order.addr = [to.uname, to.phone, to.address].join(';')
          order.id_division = to.id_division
          return ok(c)
        },
        id_order,
      ),
    )
  })
}
