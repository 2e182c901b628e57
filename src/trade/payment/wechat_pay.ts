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
  /** The id of the plan, fee or service that is bought. */
  item: number | string
  /** The price in 1/1,000 yuan. */
  price?: number
  /**
   * Only for beans, the AI assistant's currency: the balance that the screen shows. If it has grown since the last
   * payment, the user has seen that his beans have arrived. So he wants more, and the app starts a new payment.
   */
  has?: number
  /** The product name that WeChat shows. Default: the sale's `body`. */
  body?: string | ((payment: PaymentRecord) => string)
  /**
   * Creates the order. Only called if no earlier payment for the item can be continued. `anew` is true if an earlier order
   * can't be paid any more, or if the user chose to pay again. May return an order that is already paid. After an error,
   * shows it and returns undefined.
   */
  order: (anew: boolean) => Promise<OrderedItem | undefined>
}

interface Deal extends Purchase {
  name: SaleName
  sale: SaleDefinition
  memory: ReturnType<typeof paymentMemory>
  /** True once the server has confirmed the payment. */
  paid?: true
  /** True if WeChat was opened now. Undefined if an earlier payment was found, so that the user pays nothing now. */
  opened?: true
  /**
   * True if the user chose to pay again because the outcome of an earlier payment is unknown. The earlier payment stays
   * stored until the new one exists.
   */
  anew?: true
}

const FAILED = '支付失败'

/**
 * Returns a function that pays through WeChat, and calls `onPaid` once the purchase is delivered:
 *
 *     const pay = useWechatPay(({ id_payment: id }) => screen.replace(RECEIPT, { id }))
 *     const buy = useTapAction(({ id, price }: Plan) => pay('priceIndex', { item: id, price, order: () => … }))
 *
 * Code that must run after the payment belongs in `onPaid`, not after `await pay(…)`: a browser can reload the page while
 * WeChat is open. The tap's code then never continues, but the restored screen calls `onPaid`.
 *
 * Nothing is paid twice: the device stores each payment as soon as it is created. If the user taps again, even on another
 * screen or after an app restart, the app continues that payment. If he leaves, `payment_delivery.ts` delivers the purchase.
 *
 * Call `pay` within `useTapAction`, which keeps the button disabled until the outcome is known. If nothing was paid or
 * delivered, `pay` tells the user why and returns false.
 *
 * `withDialogs` is for screens without a banner and without a button that shows progress: messages then appear in dialogs,
 * and progress in a loading indicator.
 */
export function useWechatPay(onPaid: (payment: PaymentRecord) => unknown, withDialogs = false) {
  const screen = useScreen()
  /**
   * Waits for a request. If the user leaves the screen or closes the payment sheet meanwhile, the action of his tap ends,
   * and WeChat doesn't open.
   */
  const ifStillHere = <T>(work: Promise<T>) => screen.ifStillHere(withLoading(work))
  const withLoading = <T>(work: Promise<T>) => (withDialogs ? showLoadingWhile('加载中', work) : work)
  const show = (text: string | undefined, way?: 2 | 3) => {
    if (screen.state.shown) void (withDialogs ? showAlert(text ?? '', '') : screen.showBanner(text, way))
  }
  const checkSuccess = <A extends ApiResponse>(response: A | undefined): response is A =>
    screen.checkSuccess(response, { show })
  /** Functions that continue the polls that were paused while another screen covered this one. */
  const pausedPolls: (() => void)[] = []
  screen.on('show', () => pausedPolls.splice(0).forEach((go) => go()))
  /** The device's public IP address; empty until the look-up service has responded. */
  let publicIp = ''
  /** How often in a row the app created a new order because a payment was refused. After two, it shows an error. */
  let newOrdersInRow = 0

  let closed = false
  screen.on('close', () => (closed = true))

  const createDeal = (name: SaleName, purchase: Purchase): Deal => ({
    ...purchase,
    name,
    sale: SALE_DEFINITIONS[name],
    memory: paymentMemory(name, purchase.item),
  })

  async function pay(name: SaleName, purchase: Purchase): Promise<boolean> {
    const isPolling = [...pollingScreens.values()].includes(screen)
    const releaseLock = isPolling ? undefined : await acquireWechatLock(screen)
    if (!releaseLock) {
      show(isPolling ? ALREADY_PAID : '正在支付，请勿重复支付')
      return false
    }
    const bought = findRecentPurchase(screen.state.opened, name, purchase.item)
    const deal = createDeal(name, { ...purchase, item: bought?.item ?? purchase.item })
    const payment = await Promise.resolve(bought ?? payOrResume(deal)).finally(releaseLock)
    if (!payment || !(await waitForDelivery(deal, payment))) return false
    if (!deal.opened) {
      if (payment.had !== undefined && Number(purchase.has) > payment.had) return pay(name, purchase)
      // Delayed, so that the banner appears on the screen that `onPaid` opens.
      setTimeout(() => screens.top()?.showBanner('上次支付成功，本次未付款', 1))
    }
    await onPaid(payment)
    return true
  }

  screen.on('hide', () => forgetPaymentScreen(screen))
  async function resumeAfterReload(): Promise<void> {
    const left = isOpeningWechat(screen) ? undefined : paymentBeforeReload(screen)
    if (left && (await waitForDelivery(createDeal(left.sale, { ...left, order: async () => undefined }), left)))
      await onPaid(left)
  }
  screen.on('show', resumeAfterReload)
  if (screen.state.shown) void resumeAfterReload() // the screen was shown before this code could listen for it

  /**
   * Waits until the purchase is delivered. Returns false, after telling the user, if the payment isn't confirmed, the
   * delivery is refused or the screen has closed.
   */
  async function waitForDelivery(deal: Deal, payment: StartedPayment): Promise<boolean> {
    if (payment.stands !== 'done') {
      pollingScreens.set(payment.id_payment, screen)
      const delivered = await confirmAndDeliver(deal, payment)
      pollingScreens.delete(payment.id_payment)
      if (!delivered) return false
      if (closed || delivered !== true) {
        showDeliveryResult(payment, delivered)
        refreshTopScreen() // the screen that the user is on now may depend on the purchase
        return false
      }
    }
    deal.memory.save({ ...payment, from: undefined, seen: true }, 'done')
    screen.state.opened = Date.now() // so that this purchase doesn't stop the next tap from buying again
    return true
  }

  /** Waits until the server confirms the payment, then retries the delivery until it succeeds or is refused. */
  async function confirmAndDeliver(deal: Deal, payment: StartedPayment): Promise<DeliveryResult> {
    if (!deal.paid && !(await confirmPaid(deal, payment))) return false
    deal.memory.save(payment, 'taken') // this state lasts until the purchase is delivered
    const checkSuccess = (response: ApiResponse | undefined) =>
      screen.checkSuccess(response, { show, textIfLost: ALREADY_PAID })
    for (let pause = 1_500; ; pause = Math.min(pause * 1.5, 60_000)) {
      const delivered = await deliverPurchase(payment, checkSuccess)
      if (delivered) return delivered
      await screen.wait(pause)
    }
  }

  /** Pays through WeChat, or continues an earlier payment for the item. Returns the payment once WeChat has the money. */
  async function payOrResume(deal: Deal): Promise<StartedPayment | undefined> {
    const { sale, memory, price } = deal
    const last = memory.get()
    const former = last?.stands === 'done' ? undefined : last
    if (sale.sendsIpAddress && !publicIp) void askPublicIp().then((ip) => (publicIp = ip))
    const paid = former ? await checkPaid(deal, former, true) : false
    if (paid !== false) return paid
    // If the price has changed, the stored payment can't be continued. For example, the user may have switched his order
    // to another auction service.
    const known = former && !deal.anew && memory.get()
    const payment = known && known.price === price ? known : await ifStillHere(createOrderAndPayment(deal, deal.anew))
    if (!payment || deal.paid) return payment
    if (await ifStillHere(wechat.signIn().catch(() => undefined))) return openWechat(deal, payment)
    return void (await showAlert(FAILED)) // WeChat refused the sign-in, or the user cancelled it
  }

  async function createOrderAndPayment(deal: Deal, anew = false): Promise<StartedPayment | undefined> {
    const { name, memory, price, has: had } = deal
    const ordered = await ifStillHere(deal.order(anew))
    if (!ordered) return undefined
    if (isRecordPaid(ordered)) return markPaid(deal, ordered as PaymentRecord)
    if (ordered.id_payment) return memory.save({ ...(ordered as PaymentRecord), price, had }, 'made')
    const made = await createPayment(name, ordered)
    if (!checkSuccess(made)) return undefined
    if (!made.data) return void show(PAYMENT_NOT_CREATED)
    return memory.save({ ...ordered, ...made.data, price, had }, 'made')
  }

  /** Marks the purchase as paid. The app must then still unlock what was bought, for example the membership. */
  function markPaid(deal: Deal, payment: PaymentRecord): StartedPayment {
    deal.paid = true
    return deal.memory.save(payment, 'taken')
  }

  /** Asks the server whether a payment is paid. Returns the payment if so, false if not, undefined if unknown. */
  async function checkPaid(
    deal: Deal,
    payment: StartedPayment,
    isEarlier = false,
  ): Promise<StartedPayment | false | undefined> {
    const response = await ifStillHere(deal.memory.ask(payment))
    // An earlier payment whose result is unknown blocks a new one. If the server refuses to report its result, or doesn't
    // know of the money a day after WeChat took it, the user decides whether to pay again. Otherwise he could never buy
    // the item.
    const isRefused = response?.res === 'f' && !response.response_status
    const neverConfirmed =
      response?.res === 's' && !isRecordPaid(response.data, deal.sale) && !['made', 'open'].includes(payment.stands)
    if (isEarlier && (isRefused || neverConfirmed)) {
      if (!(await confirmSecondPayment(response))) return undefined
      deal.anew = true
      return false
    }
    if (!checkSuccess(response)) return undefined
    return isRecordPaid(response.data, deal.sale) && markPaid(deal, payment)
  }

  const confirmSecondPayment = ({ res, msg }: ApiResponse): Promise<boolean> => {
    const why = res === 'f' && msg // in a successful response, `msg` is no reason, but a code or a success text
    const text = [why, '无法确认上次支付的结果，是否重新支付？'].filter(Boolean).join('\n')
    return screen.showConfirm({ title: '提示', text })
  }

  async function openWechat(deal: Deal, payment: StartedPayment): Promise<StartedPayment | undefined> {
    const { name, price, body, memory } = deal
    const product = typeof body === 'function' ? body(payment) : body
    const prepay = await ifStillHere(askPrepay(name, payment, { body: product, price, address: publicIp }))
    if (!prepay || prepay.response_status) return void checkSuccess(prepay)
    if (prepay.res === 's') newOrdersInRow = 0
    if (prepay.res !== 's' || !prepay.data || needsNewOrder(deal, prepay))
      return handleMissingPrepay(deal, payment, prepay)

    deal.opened = true
    pollingScreens.set(payment.id_payment, screen)
    const open = memory.save({ ...payment, from: screen.id, since: Date.now() }, 'open')
    try {
      await wechat.pay(toWechatOrder(prepay.data))
      return memory.save(open, 'taken')
    } catch (error) {
      const paid = await checkPaid(deal, open) // WeChat can report a failure although the money was taken
      if (paid !== false) return paid
      const isUnanswered = (error as { errMsg?: string }).errMsg === NO_RESPONSE
      // Restores the state from before WeChat was opened this time. If that was "open", an earlier attempt may have taken
      // the money.
      if (!isUnanswered) memory.save(payment, payment.stands)
      return void (await showAlert(isUnanswered ? NO_RESPONSE : FAILED)) // users who cancelled the payment see this too
    } finally {
      pollingScreens.delete(payment.id_payment)
    }
  }

  /** Handles a response that lacks the data for opening WeChat: the payment may be paid already, or need a new order. */
  async function handleMissingPrepay(
    deal: Deal,
    payment: StartedPayment,
    refusal: ApiResponse<Prepay>,
  ): Promise<StartedPayment | undefined> {
    const paid = await checkPaid(deal, payment)
    if (paid !== false) return paid
    const accepted = refusal.res === 's'
    if (payment.stands === 'open') {
      if (!(await confirmSecondPayment(refusal))) return undefined // WeChat may already have taken the money
    } else {
      deal.memory.remove(payment)
      if (!needsNewOrder(deal, refusal)) return void (checkSuccess(refusal) && show(PAYMENT_NOT_CREATED))
    }
    if (!accepted && newOrdersInRow > 1) return void show('系统异常')
    const anew = await ifStillHere(createOrderAndPayment(deal, true))
    if (!anew || deal.paid) return anew
    // `accepted`: the server answered with the code 10700, which means that it wants a new order. The app has created it
    // now, but the user must tap again to pay, unless he has just agreed in a dialog to pay again.
    if (accepted && payment.stands !== 'open') return void show(PAYMENT_NOT_CREATED)
    newOrdersInRow++
    return openWechat(deal, anew)
  }

  /** Returns whether the server confirms the payment. Sales with `checkedOnce` ask once, all others poll. */
  async function confirmPaid(deal: Deal, payment: StartedPayment): Promise<boolean> {
    const { sale, memory } = deal
    if (!sale.checkedOnce) return pollUntilPaid(deal, payment)
    const response = await withLoading(memory.ask(payment))
    const paid = isRecordPaid(response?.data, sale)
    if (response && !paid) show(ALREADY_PAID)
    if (!response && screen.state.shown) await showAlert('刷新数据失败')
    return paid
  }

  /**
   * Polls until the payment is paid, then returns true. If another screen covers this one, polling pauses; for sales with
   * `endsWhenCovered`, it ends and returns false. If the screen closes, the promise never settles.
   */
  function pollUntilPaid({ sale, memory, opened, item }: Deal, payment: StartedPayment): Promise<boolean> {
    const { pollMs = 1_500, secondCheck, endsWhenCovered } = sale
    let lastShownAt = 0
    const showWaiting = () => {
      if (Date.now() - lastShownAt < 10_000) return // the banner is still visible
      lastShownAt = Date.now()
      show(ALREADY_PAID)
    }
    if (!opened) showWaiting()
    return new Promise((done) => {
      let ended = false
      const end = (paid: boolean) => {
        ended = true
        off()
        done(paid)
      }
      const off = endsWhenCovered ? screen.on('hide', () => end(false)) : () => {}
      const repeat = async (ms: number, ask: () => Promise<ApiResponse<Partial<PaymentRecord> | null> | undefined>) => {
        while (!ended) {
          await screen.wait(ms)
          if (!screen.state.shown) await new Promise<void>((go) => pausedPolls.push(go))
          if (ended) return
          const response = await ask()
          if (ended) return
          if (isRecordPaid(response?.data)) end(true)
          else if (sale.showsRefusal && response?.res === 'f') show(errorTextOf(response))
          else showWaiting()
        }
      }
      if (secondCheck) void repeat(secondCheck.pollMs, () => secondCheck.ask(item))
      void repeat(pollMs, () => memory.ask(payment))
    })
  }

  return pay
}

/**
 * Returns whether the server wants a new order before it accepts money: it sent the code 10700, or refused without a
 * reason.
 */
const needsNewOrder = ({ sale }: Deal, { res, msg }: ApiResponse): boolean =>
  !!sale.mayNeedNewOrder && (res === 's' ? msg === '10700' : !msg)
