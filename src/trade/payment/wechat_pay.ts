import { NO_RESPONSE, wechat } from '../../platform/wechat'
import { showAlert } from '../../shell/dialogs'
import { showLoadingWhile } from '../../shell/loading_indicator'
import { refreshTopScreen, screens, useScreen } from '../../shell/navigation'
import { type ApiResponse, errorTextOf } from '../../shell/server'
import {
  askPrepay,
  askPublicIp,
  createPayment,
  isRecordPaid,
  type OrderedItem,
  PAYMENT_NOT_CREATED,
  type PaymentRecord,
  type Prepay,
  SALE_DEFINITIONS,
  type SaleDefinition,
  type SaleName,
  toWechatOrder,
} from './api'
import {
  ALREADY_PAID,
  deliverPurchase,
  type DeliveryResult,
  findRecentPurchase,
  forgetPaymentScreen,
  paymentBeforeReload,
  paymentMemory,
  pollingScreens,
  showDeliveryResult,
  type StartedPayment,
} from './payment_delivery'
import { acquireWechatLock, isOpeningWechat } from './wechat_lock'

export interface Purchase {
  /** What is bought: the id of its plan, fee or service. */
  item: number | string
  /** In 1/1,000 yuan. */
  price?: number
  /** How much of it the user has, as far as he has been told: who has seen it come buys anew. */
  has?: number
  /** What WeChat says is being paid for, unless the sale says it. */
  body?: string | ((payment: PaymentRecord) => string)
  /**
   * Orders it when no payment for it is under way; `anew` when the server takes none for what had been ordered, or its user
   * has given up the last one. May find that it has been paid. Nothing when it can't be had; why has been said.
   */
  order: (anew: boolean) => Promise<OrderedItem | undefined>
}

interface Deal extends Purchase {
  name: SaleName
  sale: SaleDefinition
  memory: ReturnType<typeof paymentMemory>
  /** The server has the money. */
  paid?: true
  /** WeChat has been in front for it. */
  opened?: true
  /** Nobody knows what has become of the last payment, and its user wants another one. That stays known until this has begun. */
  anew?: true
}

const FAILED = '支付失败'

/**
 * Pays through WeChat, and gives the payment once the server has the money:
 *
 *     const pay = useWechatPay(({ id_payment: id }) => screen.replace(RECEIPT, { id }))
 *     const buy = useTapAction(({ id, price }: Plan) => pay('priceIndex', { item: id, price, order: () => … }))
 *
 * What follows the payment stands in the setup, not behind the tap: a browser can drop the page while WeChat is in front,
 * and the screen that is opened anew goes on with it all the same.
 *
 * `useTapAction` keeps the button closed, for it ends only when the outcome is known, and what was paid for has been done
 * (`payment_delivery.ts`, which goes on with it when the screen is left). Nothing is ever paid twice: a payment is remembered from its
 * beginning, and whoever taps again, on another screen or after a new start of the app, goes on with that one. Nothing is
 * given when it has not been paid; why has been said. It belongs into a `useTapAction`, which ends when its user leaves.
 *
 * `aloud` is for screens without a banner, and without a button that could show that it goes on.
 */
export function useWechatPay(goOn: (payment: PaymentRecord) => unknown, aloud = false) {
  const screen = useScreen()
  /** WeChat never opens for somebody who has left, or closed the sheet. */
  const ifStillHere = <T>(work: Promise<T>) => screen.ifStillHere(withLoading(work))
  const withLoading = <T>(work: Promise<T>) => (aloud ? showLoadingWhile('加载中', work) : work)
  const show = (text: string | undefined, way?: 2 | 3) => {
    if (screen.state.shown) void (aloud ? showAlert(text ?? '', '') : screen.showBanner(text, way))
  }
  const checkSuccess = <A extends ApiResponse>(response: A | undefined): response is A =>
    screen.checkSuccess(response, { show })
  /** Questions that wait until the screen shows again. */
  const resting: (() => void)[] = []
  screen.on('show', () => resting.splice(0).forEach((go) => go()))
  /** The device's, in public; empty until the look-up has answered. */
  let address = ''
  /** How often in a row something was ordered anew. */
  let renewals = 0

  let closed = false
  screen.on('close', () => (closed = true))

  const dealOf = (name: SaleName, purchase: Purchase): Deal => ({
    ...purchase,
    name,
    sale: SALE_DEFINITIONS[name],
    memory: paymentMemory(name, purchase.item),
  })

  async function pay(name: SaleName, purchase: Purchase): Promise<boolean> {
    const waits = [...pollingScreens.values()].includes(screen)
    const free = waits ? undefined : await acquireWechatLock(screen)
    if (!free) {
      show(waits ? ALREADY_PAID : '正在支付，请勿重复支付')
      return false
    }
    const bought = findRecentPurchase(screen.state.opened, name, purchase.item)
    const deal = dealOf(name, { ...purchase, item: bought?.item ?? purchase.item })
    const payment = await Promise.resolve(bought ?? lead(deal)).finally(free)
    if (!payment || !(await receive(deal, payment))) return false
    if (!deal.opened) {
      if (payment.had !== undefined && Number(purchase.has) > payment.had) return pay(name, purchase)
      setTimeout(() => screens.top()?.showBanner('上次支付成功，本次未付款', 1)) // on the screen to which this leads
    }
    await goOn(payment)
    return true
  }

  screen.on('hide', () => forgetPaymentScreen(screen))
  async function goOnAfterReload(): Promise<void> {
    const left = isOpeningWechat(screen) ? undefined : paymentBeforeReload(screen)
    if (left && (await receive(dealOf(left.sale, { ...left, order: async () => undefined }), left))) await goOn(left)
  }
  screen.on('show', goOnAfterReload)
  if (screen.state.shown) void goOnAfterReload() // a part that comes after its screen

  /** Until what was paid for is there. False when that isn't to be waited for here: it has been told. */
  async function receive(deal: Deal, payment: StartedPayment): Promise<boolean> {
    if (payment.stands !== 'done') {
      pollingScreens.set(payment.id_payment, screen)
      const delivered = await finish(deal, payment)
      pollingScreens.delete(payment.id_payment)
      if (!delivered) return false
      if (closed || delivered !== true) {
        showDeliveryResult(payment, delivered)
        refreshTopScreen() // where he is now, it may matter
        return false
      }
    }
    deal.memory.save({ ...payment, from: undefined, seen: true }, 'done')
    screen.state.opened = Date.now() // from now on he can want it once more
    return true
  }

  /** From the moment in which WeChat has the money until what was bought is there, or can't be had. */
  async function finish(deal: Deal, payment: StartedPayment): Promise<DeliveryResult> {
    if (!deal.paid && !(await hear(deal, payment))) return false
    deal.memory.save(payment, 'taken') // until it has been delivered
    const checkSuccess = (response: ApiResponse | undefined) =>
      screen.checkSuccess(response, { show, textIfLost: ALREADY_PAID })
    for (let pause = 1_500; ; pause = Math.min(pause * 1.5, 60_000)) {
      const delivered = await deliverPurchase(payment, checkSuccess)
      if (delivered) return delivered
      await screen.wait(pause)
    }
  }

  /** To the moment in which WeChat has the money. What has been begun before is asked for, and gone on with. */
  async function lead(deal: Deal): Promise<StartedPayment | undefined> {
    const { sale, memory, price } = deal
    const last = memory.get()
    const former = last?.stands === 'done' ? undefined : last
    if (sale.sendsIpAddress && !address) void askPublicIp().then((found) => (address = found))
    const paid = former ? await hasPaid(deal, former, true) : false
    if (paid !== false) return paid
    // What has got another price since has a payment of its own: a service can have become another kind.
    const known = former && !deal.anew && memory.get()
    const payment = known && known.price === price ? known : await ifStillHere(begin(deal, deal.anew))
    if (!payment || deal.paid) return payment
    if (await ifStillHere(wechat.signIn().catch(() => undefined))) return openWechat(deal, payment)
    return void (await showAlert(FAILED)) // WeChat won't, or the user has thought better of it
  }

  async function begin(deal: Deal, anew = false): Promise<StartedPayment | undefined> {
    const { name, memory, price, has: had } = deal
    const ordered = await ifStillHere(deal.order(anew))
    if (!ordered) return undefined
    if (isRecordPaid(ordered)) return found(deal, ordered as PaymentRecord)
    if (ordered.id_payment) return memory.save({ ...(ordered as PaymentRecord), price, had }, 'made')
    const made = await createPayment(name, ordered)
    if (!checkSuccess(made)) return undefined
    if (!made.data) return void show(PAYMENT_NOT_CREATED)
    return memory.save({ ...ordered, ...made.data, price, had }, 'made')
  }

  /** The server has the money: what it was for is still to be done. */
  function found(deal: Deal, payment: PaymentRecord): StartedPayment {
    deal.paid = true
    return deal.memory.save(payment, 'taken')
  }

  /** The payment if the server has its money, false if it hasn't, nothing while that can't be known; this has been said. */
  async function hasPaid(
    deal: Deal,
    payment: StartedPayment,
    before = false,
  ): Promise<StartedPayment | false | undefined> {
    const response = await ifStillHere(deal.memory.ask(payment))
    // The server won't speak of a payment of before, or has heard nothing for a day of money that has gone: the user decides,
    // or he could never pay for the thing.
    const silent = response?.res === 'f' && !response.response_status
    const unheard =
      response?.res === 's' && !isRecordPaid(response.data, deal.sale) && !['made', 'open'].includes(payment.stands)
    if (before && (silent || unheard)) {
      if (!(await wantsAnother(response))) return undefined
      deal.anew = true
      return false
    }
    if (!checkSuccess(response)) return undefined
    return isRecordPaid(response.data, deal.sale) && found(deal, payment)
  }

  const wantsAnother = ({ res, msg }: ApiResponse): Promise<boolean> => {
    const why = res === 'f' && msg // of an agreement it is a code, or praise
    const text = [why, '无法确认上次支付的结果，是否重新支付？'].filter(Boolean).join('\n')
    return screen.showConfirm({ title: '提示', text })
  }

  async function openWechat(deal: Deal, payment: StartedPayment): Promise<StartedPayment | undefined> {
    const { name, price, body, memory } = deal
    const told = typeof body === 'function' ? body(payment) : body
    const prepay = await ifStillHere(askPrepay(name, payment, { body: told, price, address }))
    if (!prepay || prepay.response_status) return void checkSuccess(prepay)
    if (prepay.res === 's') renewals = 0
    if (prepay.res !== 's' || !prepay.data || isSpent(deal, prepay)) return goOnWithout(deal, payment, prepay)

    deal.opened = true
    pollingScreens.set(payment.id_payment, screen)
    const open = memory.save({ ...payment, from: screen.id, since: Date.now() }, 'open')
    try {
      await wechat.pay(toWechatOrder(prepay.data))
      return memory.save(open, 'taken')
    } catch (error) {
      const paid = await hasPaid(deal, open) // whatever WeChat says, the money may have gone
      if (paid !== false) return paid
      const silent = (error as { errMsg?: string }).errMsg === NO_RESPONSE
      if (!silent) memory.save(payment, payment.stands) // the money may have gone when it was open before
      return void (await showAlert(silent ? NO_RESPONSE : FAILED)) // also when the user broke it off
    } finally {
      pollingScreens.delete(payment.id_payment)
    }
  }

  /** The server gives nothing to pay with: perhaps it has the money, perhaps it wants the thing to be ordered anew. */
  async function goOnWithout(
    deal: Deal,
    payment: StartedPayment,
    refusal: ApiResponse<Prepay>,
  ): Promise<StartedPayment | undefined> {
    const paid = await hasPaid(deal, payment)
    if (paid !== false) return paid
    const agreed = refusal.res === 's'
    if (payment.stands === 'open') {
      if (!(await wantsAnother(refusal))) return undefined // the money may have gone all the same
    } else {
      deal.memory.remove(payment)
      if (!isSpent(deal, refusal)) return void (checkSuccess(refusal) && show(PAYMENT_NOT_CREATED))
    }
    if (!agreed && renewals > 1) return void show('系统异常')
    const anew = await ifStillHere(begin(deal, true))
    if (!anew || deal.paid) return anew
    if (agreed && payment.stands !== 'open') return void show(PAYMENT_NOT_CREATED) // who was asked has tapped for it already
    renewals++
    return openWechat(deal, anew)
  }

  /** Whether the server has the money that WeChat has taken. Of some sales it is asked once, of the others until it has. */
  async function hear(deal: Deal, payment: StartedPayment): Promise<boolean> {
    const { sale, memory } = deal
    if (!sale.checkedOnce) return askUntilPaid(deal, payment)
    const response = await withLoading(memory.ask(payment))
    const paid = isRecordPaid(response?.data, sale)
    if (response && !paid) show(ALREADY_PAID)
    if (!response && screen.state.shown) await showAlert('刷新数据失败')
    return paid
  }

  /**
   * Ends once it has been paid, and never when the screen closes before. While it is covered nobody asks; some sales end
   * then.
   */
  function askUntilPaid({ sale, memory, opened, item }: Deal, payment: StartedPayment): Promise<boolean> {
    const { pollMs = 1_500, secondCheck, endsWhenCovered } = sale
    let said = 0
    const wait = () => {
      if (Date.now() - said < 10_000) return // it still stands there
      said = Date.now()
      show(ALREADY_PAID)
    }
    if (!opened) wait()
    return new Promise((done) => {
      let over = false
      const end = (paid: boolean) => {
        over = true
        off()
        done(paid)
      }
      const off = endsWhenCovered ? screen.on('hide', () => end(false)) : () => {}
      const repeat = async (ms: number, ask: () => Promise<ApiResponse<Partial<PaymentRecord> | null> | undefined>) => {
        while (!over) {
          await screen.wait(ms)
          if (!screen.state.shown) await new Promise<void>((go) => resting.push(go))
          if (over) return
          const response = await ask()
          if (over) return
          if (isRecordPaid(response?.data)) end(true)
          else if (sale.showsRefusal && response?.res === 'f') show(errorTextOf(response))
          else wait()
        }
      }
      if (secondCheck) void repeat(secondCheck.pollMs, () => secondCheck.ask(item))
      void repeat(pollMs, () => memory.ask(payment))
    })
  }

  return pay
}

/** What had been ordered can't be paid any more, in the server's two ways to say so. */
const isSpent = ({ sale }: Deal, { res, msg }: ApiResponse): boolean =>
  !!sale.mayNeedNewOrder && (res === 's' ? msg === '10700' : !msg)
