import { wechat } from '../platform/wechat'
import { settings } from '../settings'
import { useLatest } from '../shell/guards'
import { useScreen } from '../shell/navigation'
import { tell } from '../shell/over'
import { connect, ctx, server } from '../shell/server'
import {
  askPayment,
  isPaid,
  type PaymentRecord,
  wechatOrder,
  type Prepay,
  type Sale,
  type SaleName,
  SALES,
} from './payments'

export interface Purchase {
  /** The record of what is bought. */
  id_ref: number | string
  /** In 1/1,000 yuan: what it costs, and what goes into the payment record. */
  price?: number
  money?: number
  /** What is paid for; a function where only the payment record tells. */
  body?: string | ((payment: PaymentRecord) => string)
  /** Makes what is bought anew, when the server won't take a payment for the old record. */
  renew?: () => Promise<number | string | undefined>
  /** Another way to learn that it has been paid. */
  also?: { pace: number; ask: () => Promise<boolean> }
}

/**
 * Payments for which WeChat has taken the money while the server didn't know of it yet, by what was bought. They outlive
 * their screen: whoever comes back to it is not asked to pay again.
 */
const unconfirmed = new Map<string, number | string>()

/**
 * Pays through WeChat: a payment record, WeChat's own question, and the server's word that the money has come.
 *
 *     const pay = useWechatPay()
 *     const buy = useOnce(async (plan: Plan) => {
 *       …
 *       const id_payment = await pay('priceIndex', { id_ref, price: plan.price })
 *       if (id_payment) screen.replace(RECEIPT, { id: id_payment })
 *     })
 *
 * `useOnce` keeps one purchase at a time, for it ends only when the outcome is known. Whoever has paid is never asked to
 * pay again: the questions rest while the screen is covered, and go on when it shows again. Nothing is given when the
 * user hasn't paid; why has been said.
 */
export function useWechatPay() {
  const screen = useScreen()
  /** WeChat never opens for somebody who has left. */
  const here = useLatest()
  /** Questions that wait until the screen shows again. */
  const resting: (() => void)[] = []
  screen.on('show', () => resting.splice(0).forEach((go) => go()))
  /** The device's, in public; empty until the look-up has answered. */
  let address = ''

  async function pay(name: SaleName, purchase: Purchase): Promise<number | string | undefined> {
    const sale: Sale = SALES[name]
    const bought = `${name} ${purchase.id_ref}`
    const id_payment = unconfirmed.get(bought) ?? (await prepareAndPay(sale, purchase))
    if (id_payment === undefined) return undefined
    unconfirmed.set(bought, id_payment)
    if (!sale.once) await askUntilPaid(name, id_payment, purchase.also)
    else if (!(await askOnce(name, id_payment))) return undefined
    unconfirmed.delete(bought)
    return id_payment
  }

  /** The id of the payment for which WeChat has taken the money. */
  async function prepareAndPay(sale: Sale, purchase: Purchase): Promise<number | string | undefined> {
    if (sale.address && !address) void askAddress().then((found) => (address = found))
    const prepared = await prepare(sale, purchase)
    if (!prepared) return undefined
    try {
      await wechat.pay(wechatOrder(prepared.order))
      return prepared.id_payment
    } catch {
      await tell('支付失败') // also when the user broke it off
      return undefined
    }
  }

  async function prepare(
    sale: Sale,
    purchase: Purchase,
    tries = 2,
  ): Promise<{ id_payment: number | string; order: Prepay } | undefined> {
    const { id_ref, price = 0, money, body, renew } = purchase
    const { kind, header } = sale
    const record = { id_ref, money: sale.money && money }
    const made = await here(server.post<PaymentRecord>(`/payment/create/${kind}/payment`, record, { header }))
    if (!screen.took(made) || !made.data) return undefined
    const { id_payment } = made.data
    if (tries === 2 && !(await here(wechat.signIn().catch(() => undefined)))) {
      await tell('支付失败') // WeChat won't, or the user has thought better of it
      return undefined
    }

    const order = {
      body: typeof body === 'function' ? body(made.data) : (body ?? sale.body),
      out_trade_no: id_payment,
      spbill_create_ip: sale.address && address,
      total_fee: sale.fee === 'yuan' ? Math.trunc(price / 1_000) : sale.fee && price,
    }
    const answer = await here(server.post<Prepay>('/wechat/pay/getapp', order))
    if (renew && answer?.res === 's' && answer.msg === '10700') {
      await renew()
      return void screen.banner('创建支付失败，请重新点击支付')
    }
    if (renew && answer?.res === 'f' && !answer.msg) {
      if (!tries) return void screen.banner('系统异常')
      const anew = await renew()
      return anew ? prepare(sale, { ...purchase, id_ref: anew }, tries - 1) : undefined
    }
    if (!screen.took(answer) || !answer.data) return undefined
    return { id_payment, order: answer.data }
  }

  async function askOnce(name: SaleName, id_payment: number | string): Promise<boolean> {
    const answer = await askPayment(name, id_payment)
    const paid = isPaid(answer?.data)
    if (!answer) await tell('刷新数据失败')
    else if (!paid) screen.banner('您已付款，正在等待支付结果，请稍后再试')
    return paid
  }

  /** Resolves once it has been paid, and never when the screen closes before. */
  function askUntilPaid(name: SaleName, id_payment: number | string, also: Purchase['also']): Promise<void> {
    const { pace = 1_500, loud }: Sale = SALES[name]
    return new Promise((done) => {
      let over = false
      const repeat = async (ms: number, ask: () => Promise<boolean>) => {
        while (!over) {
          await screen.wait(ms)
          if (!screen.state.shown) await new Promise<void>((go) => resting.push(go))
          over = over || (await ask())
        }
        done()
      }
      if (also) void repeat(also.pace, also.ask)
      void repeat(pace, async () => {
        const answer = await askPayment(name, id_payment)
        if (loud && answer?.res === 'f') screen.banner(answer.msg)
        return isPaid(answer?.data)
      })
    })
  }

  return pay
}

/** The device's public address as the look-up service sees it; empty when it doesn't answer. */
async function askAddress(): Promise<string> {
  const answer = await connect(settings.addressService || `${ctx}/public/address`).get<never, { query?: string }>(
    '',
    {},
    { header: 'none' },
  )
  return answer?.query ?? ''
}
