import { wechat } from '../platform/wechat'
import { settings } from '../settings'
import { useLatest } from '../shell/guards'
import { useScreen } from '../shell/navigation'
import { tell } from '../shell/over'
import { connect, ctx, server } from '../shell/server'
import {
  askPayment,
  isPaid,
  makePayment,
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
  /** Its payment record, where one has been made before. */
  payment?: PaymentRecord
  /** Makes what is bought anew, when the server won't take a payment for the old record. */
  renew?: () => Promise<Pick<Purchase, 'id_ref' | 'payment'> | undefined>
  /** Another way to learn that it has been paid. */
  also?: { pace: number; ask: () => Promise<boolean> }
}

/**
 * Payments for which WeChat has taken the money while the server didn't know of it yet, by what was bought. They outlive
 * their screen: whoever comes back to it is not asked to pay again.
 */
const unconfirmed = new Map<string, number | string>()
const keyOf = (name: SaleName, id_ref: number | string) => `${name} ${id_ref}`

/**
 * The newest attempt to pay for each thing. It may begin on a second screen while the first one's, now covered, still
 * waits for an answer: WeChat opens for the newest alone, or the same thing would be paid twice.
 */
const newest = new Map<string, symbol>()

/** Whether somebody has paid for it already, and only the server's word is missing: `pay` asks for that alone. */
export const awaitsWord = (name: SaleName, id_ref: number | string): boolean => unconfirmed.has(keyOf(name, id_ref))

/** The server has agreed, and given nothing to pay with. */
const NONE = '创建支付失败，请重新点击支付'

interface Prepared {
  id_ref: number | string
  id_payment: number | string
  /** Missing when it turns out that the money has come already. */
  order?: Prepay
}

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
  /** How often in a row a purchase was made anew. */
  let renewals = 0

  async function pay(name: SaleName, purchase: Purchase): Promise<number | string | undefined> {
    const sale: Sale = SALES[name]
    let bought = keyOf(name, purchase.id_ref)
    if (!unconfirmed.has(bought)) {
      const paid = await prepareAndPay(name, purchase)
      if (!paid) return undefined
      bought = keyOf(name, paid.id_ref)
      unconfirmed.set(bought, paid.id_payment)
    }
    const id_payment = unconfirmed.get(bought)!
    // Such a payment stays known: the record of what was bought can lag behind it, and would be paid once more.
    if (sale.once) return (await askOnce(name, id_payment)) ? id_payment : undefined
    await askUntilPaid(name, id_payment, purchase.also)
    unconfirmed.delete(bought)
    return id_payment
  }

  /** The payment for which WeChat has taken the money, and what was bought by it in the end. */
  async function prepareAndPay(name: SaleName, purchase: Purchase): Promise<Prepared | undefined> {
    const sale: Sale = SALES[name]
    if (sale.address && !address) void askAddress().then((found) => (address = found))
    const [attempt, bought] = [Symbol(), keyOf(name, purchase.id_ref)]
    newest.set(bought, attempt)
    const prepared = await prepare(name, purchase)
    if (!prepared || newest.get(bought) !== attempt) return undefined
    try {
      if (prepared.order) await wechat.pay(wechatOrder(prepared.order))
      return prepared
    } catch {
      await tell('支付失败') // also when the user broke it off
      return undefined
    }
  }

  async function prepare(name: SaleName, purchase: Purchase, again?: true): Promise<Prepared | undefined> {
    const sale: Sale = SALES[name]
    const { id_ref, price = 0, body, renew } = purchase
    const payment = purchase.payment ?? (await begin(name, purchase))
    if (!payment) return undefined
    const { id_payment } = payment
    if (!again && !(await here(wechat.signIn().catch(() => undefined)))) {
      await tell('支付失败') // WeChat won't, or the user has thought better of it
      return undefined
    }

    const answer = await here(
      server.post<Prepay>('/wechat/pay/getapp', {
        body: typeof body === 'function' ? body(payment) : (body ?? sale.body),
        out_trade_no: id_payment,
        spbill_create_ip: sale.address && address,
        total_fee: sale.fee === 'yuan' ? Math.trunc(price / 1_000) : sale.fee && price,
      }),
    )
    const spent = answer?.res === 's' && answer.msg === '10700'
    if (answer?.res === 's') renewals = 0
    if (!renew || !(spent || (answer?.res === 'f' && !answer.msg))) {
      if (!screen.took(answer)) return undefined
      return answer.data ? { id_ref, id_payment, order: answer.data } : void screen.banner(NONE)
    }

    // Perhaps it takes none because it has been paid.
    const before = await here(askPayment(name, id_payment))
    if (!screen.took(before)) return undefined
    if (isPaid(before.data)) return { id_ref, id_payment }
    if (!spent && renewals > 1) return void screen.banner('系统异常')
    const anew = await here(renew())
    if (!anew) return undefined
    if (spent) return void screen.banner(NONE)
    renewals++
    return prepare(name, { ...purchase, ...anew }, true)
  }

  async function begin(name: SaleName, { id_ref, money }: Purchase): Promise<PaymentRecord | undefined> {
    const made = await here(makePayment(name, id_ref, money))
    if (!screen.took(made)) return undefined
    return made.data ?? void screen.banner(NONE)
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
