import { wechat } from '../../platform/wechat'
import { settings } from '../../settings'
import { useLatest } from '../../shell/guards'
import { during } from '../../shell/loading'
import { type Screen, useScreen } from '../../shell/navigation'
import { tell } from '../../shell/over'
import { type Answer, connect, ctx } from '../../shell/server'
import { type Begun, begunPayment } from './begun'
import {
  askPayment,
  askPrepay,
  isPaid,
  makePayment,
  NONE,
  type Ordered,
  type PaymentRecord,
  type Prepay,
  type Sale,
  type SaleName,
  SALES,
  wechatOrder,
} from './payments'

export interface Purchase {
  /** What is bought: the id of its plan, fee or service. */
  item: number | string
  /** In 1/1,000 yuan. */
  price?: number
  /** What WeChat says is being paid for, unless the sale says it. */
  body?: string | ((payment: PaymentRecord) => string)
  /**
   * Orders it when no payment for it is under way; `anew` when the server takes none for what had been ordered. May find
   * that it has been paid. Nothing when it can't be had; why has been said.
   */
  order: (anew: boolean) => Promise<Ordered | undefined>
  /** Another way to learn that it has been paid. */
  also?: { pace: number; ask: () => Promise<boolean> }
}

interface Deal extends Purchase {
  name: SaleName
  sale: Sale
  memory: ReturnType<typeof begunPayment>
}

/** WeChat has the money, and the server doesn't know it yet. */
export const WAITS = '您已付款，正在等待支付结果，请勿重复支付'
const FAILED = '支付失败'

/** The screen that is on its way to WeChat. No other pays meanwhile: the same thing may lie on the stack twice. */
let leading: Screen | undefined

/**
 * Pays through WeChat, and gives the payment once the server has the money:
 *
 *     const pay = useWechatPay()
 *     const buy = useOnce(async ({ id, price }: Plan) => {
 *       const paid = await pay('priceIndex', { item: id, price, order: () => … })
 *       if (paid) screen.replace(RECEIPT, { id: paid.id_payment })
 *     })
 *
 * `useOnce` keeps the button closed, for it ends only when the outcome is known. Nothing is ever paid twice: a payment is
 * remembered from its beginning until its outcome is known, and whoever taps again, on another screen or after a new start
 * of the app, goes on with that one. Nothing is given when it has not been paid; why has been said.
 *
 * `aloud` is for screens without a banner, and without a button that could show that it goes on.
 */
export function useWechatPay(aloud = false) {
  const screen = useScreen()
  const latest = useLatest()
  /** WeChat never opens for somebody who has left. */
  const here = <T>(work: Promise<T>) => latest(aloud ? during('加载中', work) : work)
  const say = (text: string | undefined, way?: 2 | 3) => (aloud ? tell(text ?? '', '') : screen.banner(text, way))
  const took = <A extends Answer>(answer: A | undefined): answer is A => screen.took(answer, { say })
  /** Questions that wait until the screen shows again. */
  const resting: (() => void)[] = []
  screen.on('show', () => resting.splice(0).forEach((go) => go()))
  /** The device's, in public; empty until the look-up has answered. */
  let address = ''
  /** How often in a row something was ordered anew. */
  let renewals = 0

  const free = () => {
    if (leading === screen) leading = undefined
  }
  screen.on('close', free)

  async function pay(name: SaleName, purchase: Purchase): Promise<PaymentRecord | undefined> {
    if (leading) return void say('正在支付，请勿重复支付')
    leading = screen
    const deal: Deal = { ...purchase, name, sale: SALES[name], memory: begunPayment(name, purchase.item) }
    const payment = await lead(deal).finally(free)
    if (!payment || (payment.stands === 'taken' && !(await hear(deal, payment)))) return undefined
    if (deal.sale.single) deal.memory.keep(payment, 'paid')
    else deal.memory.forget(payment)
    return payment
  }

  /** To the moment in which WeChat has the money. What has been begun before is asked for, and gone on with. */
  async function lead(deal: Deal): Promise<Begun | undefined> {
    const { sale, memory, price } = deal
    const former = memory.get()
    if (former?.stands === 'taken' && !sale.once) say(WAITS)
    if (former && former.stands !== 'open') return former

    if (sale.address && !address) void askAddress().then((found) => (address = found))
    const paid = former ? await hasPaid(deal, former, true) : false
    if (paid !== false) return paid
    // A service can have become another kind since, with another price: that one has a payment of its own.
    const known = memory.get()
    const payment = known && (!sale.single || known.price === price) ? known : await begin(deal)
    if (payment?.stands !== 'open') return payment
    if (await here(wechat.signIn().catch(() => undefined))) return openWechat(deal, payment)
    return void (await tell(FAILED)) // WeChat won't, or the user has thought better of it
  }

  async function begin({ name, memory, price, order }: Deal, anew = false): Promise<Begun | undefined> {
    const ordered = await here(order(anew))
    if (!ordered) return undefined
    if (isPaid(ordered)) return { ...(ordered as PaymentRecord), stands: 'paid' }
    if (ordered.id_payment) return memory.keep({ ...(ordered as PaymentRecord), price }, 'open')
    const made = await here(makePayment(name, ordered))
    if (!took(made)) return undefined
    if (!made.data) return void say(NONE)
    return memory.keep({ ...ordered, ...made.data, price }, 'open')
  }

  /** The payment if the server has its money, false if it hasn't, nothing while that can't be known; this has been said. */
  async function hasPaid(
    { name, sale, memory }: Deal,
    payment: Begun,
    before = false,
  ): Promise<Begun | false | undefined> {
    const answer = await here(askPayment(name, payment.id_payment))
    // The server won't speak of a payment of before: the user decides, or he could never pay for the thing.
    if (before && answer?.res === 'f' && !answer.response_status) {
      const text = [answer.msg, '无法确认上次支付的结果，是否重新支付？'].filter(Boolean).join('\n')
      if (!(await screen.ask({ title: '提示', text }))) return undefined
      memory.forget(payment)
      return false
    }
    if (!took(answer)) return undefined
    return isPaid(answer.data, sale) && { ...payment, stands: 'paid' }
  }

  async function openWechat(deal: Deal, payment: Begun): Promise<Begun | undefined> {
    const { name, price, body, memory } = deal
    const told = typeof body === 'function' ? body(payment) : body
    const prepay = await here(askPrepay(name, payment, { body: told, price, address }))
    if (!prepay || prepay.response_status) return void took(prepay)
    if (prepay.res === 's') renewals = 0
    if (prepay.res !== 's' || !prepay.data || isSpent(deal, prepay)) return goOnWithout(deal, payment, prepay)

    try {
      await wechat.pay(wechatOrder(prepay.data))
      return memory.keep(payment, 'taken')
    } catch {
      const paid = await hasPaid(deal, payment) // whatever WeChat says, the money may have gone
      if (paid === false) await tell(FAILED) // also when the user broke it off
      return paid || undefined
    }
  }

  /** The server gives nothing to pay with: perhaps it has the money, perhaps it wants the thing to be ordered anew. */
  async function goOnWithout(deal: Deal, payment: Begun, refusal: Answer<Prepay>): Promise<Begun | undefined> {
    const paid = await hasPaid(deal, payment)
    if (paid !== false) return paid
    deal.memory.forget(payment)
    const agreed = refusal.res === 's'
    if (!isSpent(deal, refusal)) return void (took(refusal) && say(NONE))
    if (!agreed && renewals > 1) return void say('系统异常')
    const anew = await begin(deal, true)
    if (!anew) return undefined
    if (agreed) return void say(NONE)
    renewals++
    return openWechat(deal, anew)
  }

  /** Whether the server has the money that WeChat has taken. Of some sales it is asked once, of the others until it has. */
  async function hear({ name, sale, also }: Deal, { id_payment }: Begun): Promise<boolean> {
    if (!sale.once) return askUntilPaid(name, id_payment, also)
    const answer = await here(askPayment(name, id_payment))
    const paid = isPaid(answer?.data, sale)
    if (!answer) await tell('刷新数据失败')
    else if (!paid) say(WAITS)
    return paid
  }

  /** Ends once it has been paid, and never when the screen closes before. */
  function askUntilPaid(name: SaleName, id_payment: number | string, also: Purchase['also']): Promise<true> {
    const { pace = 1_500, loud }: Sale = SALES[name]
    return new Promise((done) => {
      let over = false
      const repeat = async (ms: number, ask: () => Promise<boolean>) => {
        while (!over) {
          await screen.wait(ms)
          if (!screen.state.shown) await new Promise<void>((go) => resting.push(go))
          over = over || (await ask())
        }
        done(true)
      }
      if (also) void repeat(also.pace, also.ask)
      void repeat(pace, async () => {
        const answer = await askPayment(name, id_payment)
        if (loud && answer?.res === 'f') say(answer.msg)
        return isPaid(answer?.data)
      })
    })
  }

  return pay
}

/** What had been ordered can't be paid any more, in the server's two ways to say so. */
const isSpent = ({ sale }: Deal, { res, msg }: Answer): boolean =>
  !!sale.renews && (res === 's' ? msg === '10700' : !msg)

/** The device's public address as the look-up service sees it; empty when it doesn't answer. */
async function askAddress(): Promise<string> {
  const answer = await connect(settings.addressService || `${ctx}/public/address`).get<never, { query?: string }>(
    '',
    {},
    { header: 'none' },
  )
  return answer?.query ?? ''
}
