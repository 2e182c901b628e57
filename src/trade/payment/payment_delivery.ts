import { watch } from 'vue'
import { device } from '../../platform/device'
import { refreshTopScreen, type Screen, screens } from '../../shell/navigation'
import type { ApiResponse } from '../../shell/server'
import { renewSession } from '../../shell/session'
import { windowUserId } from '../../shell/store'
import { isOverDayOld, userStorage } from '../../shell/user_storage'
import {
  askPayment,
  askReceipt,
  isRecordPaid,
  type PaymentRecord,
  SALE_DEFINITIONS,
  type SaleDefinition,
  type SaleName,
} from './api'

/**
 * Delivers what was paid through WeChat, even if the screen or the app is gone by then, and keeps anything from being paid
 * twice. The device stores the last payment for each item. Its state is in `stands`:
 *
 *     state    meaning                                the next tap on "buy"         without a tap
 *     made     created, not paid                      checks and continues it       nothing; deleted after a day
 *     open     WeChat was opened, outcome unknown     checks and continues it       the app polls; after a day: made
 *     taken    WeChat has the money                   waits for the delivery        the screen polls, or else the app
 *     late     like taken; one check found nothing    checks it once more           nothing (sales with `checkedOnce`)
 *     refused  paid, but delivery refused for now     tries the delivery again      the app tries it again
 *     done     delivered, or refused for good         usually buys again            deleted after a day, unless `boughtOnce`
 *
 * The screen polls as long as it is visible (`wechat_pay.ts`). The app polls when it starts or resumes, when the network
 * returns, when a feature depends on the purchase (`deliverPendingPurchases`), and otherwise at growing intervals. If the
 * server still doesn't know of the money after a day, the next tap checks once more and then asks the user whether to pay
 * again. The user is also asked if the server no longer accepts money for an "open" payment.
 */
export interface StartedPayment extends PaymentRecord {
  sale: SaleName
  /** The id of the plan, fee or order that is bought. */
  item: string
  /** The price when the payment was created, in 1/1,000 yuan. */
  price?: number
  /** The balance that the screen showed before this payment, for goods that are counted, such as beans. */
  had?: number
  /** The id of the screen that opened WeChat. */
  from?: number
  stands: 'made' | 'open' | 'taken' | 'late' | 'refused' | 'done'
  /** When `stands` last changed, as a timestamp in ms. */
  since: number
  /** True if the paying screen has opened the receipt. Otherwise, only a banner has reported the success. */
  seen?: boolean
}

/** Returns whether the money was taken within the last day and nothing has been delivered for it yet. */
export const isPaidButNotDelivered = (begun: StartedPayment): boolean =>
  ['taken', 'late'].includes(begun.stands) && !isOverDayOld(begun)
export const ALREADY_PAID = '您已付款，正在等待支付结果，请勿重复支付'

const isBoughtOnce = (sale: SaleName): boolean => !!(SALE_DEFINITIONS[sale] as SaleDefinition).boughtOnce
const payments = () =>
  userStorage<Omit<StartedPayment, 'since'>>(
    'wechat',
    ({ sale, stands }) => stands === 'made' || (stands === 'done' && !isBoughtOnce(sale)),
  )

/** Stores the last payment for one item on the device. */
export function paymentMemory(sale: SaleName, item: number | string) {
  const key = `${sale} ${item}`
  const stored = payments()
  const { checkedOnce, ai }: SaleDefinition = SALE_DEFINITIONS[sale]
  const memory = {
    get: (): StartedPayment | undefined => stored.get(key),
    save(payment: PaymentRecord & Partial<StartedPayment>, stands: StartedPayment['stands']): StartedPayment {
      const since = payment.stands === stands ? payment.since : undefined
      stored.save(key, { ...payment, sale, item: String(item), stands }, since)
      scheduleNextCheck()
      return stored.get(key)!
    },
    /** Deletes the payment, unless a newer one for the same item has replaced it. */
    remove({ id_payment }: PaymentRecord): void {
      if (stored.get(key)?.id_payment === id_payment) stored.remove(key)
    },
    /** Queries the payment's state on the server once, and updates `stands` accordingly. */
    async ask(payment: StartedPayment): Promise<ApiResponse<PaymentRecord | null> | undefined> {
      const response = await askPayment(sale, payment.id_payment)
      const last = stored.get(key)
      if (response?.res !== 's' || last?.id_payment !== payment.id_payment) return response
      const { stands } = last
      if (isRecordPaid(response.data, { ai })) {
        if (['made', 'open', 'late'].includes(stands)) memory.save(last, 'taken')
      } else if (stands === 'open' && isOverDayOld(last)) memory.save(last, 'made')
      else if (stands === 'taken' && checkedOnce) memory.save(last, 'late')
      return response
    },
  }
  return memory
}

/** How long the success banner is visible, in ms: a user who comes to buy again within this time may not have read it. */
const UNREAD_MS = 10_000

/**
 * Returns an earlier purchase that makes paying again unnecessary: its delivery is pending, or came after the user
 * opened the screen (at `opened`), for instance through another window.
 */
export function findRecentPurchase(opened: number, sale: SaleName, item: number | string): StartedPayment | undefined {
  const { anyOneIsEnough }: SaleDefinition = SALE_DEFINITIONS[sale]
  // A time in the future comes from a clock that was wrong then: such a purchase doesn't count as recent.
  const isRecent = ({ since, seen }: StartedPayment) => since + (seen ? 0 : UNREAD_MS) > opened && since <= Date.now()
  return payments()
    .all()
    .filter((one) => one.sale === sale && (anyOneIsEnough || one.item === String(item)))
    .find((one) => isPaidButNotDelivered(one) || (one.stands === 'done' && (isBoughtOnce(sale) || isRecent(one))))
}

type CheckSuccess = (response: ApiResponse | undefined) => boolean

/** True: delivered. False: not yet. An object: refused by the servers with this text, for good or only for now. */
export type DeliveryResult = boolean | { refused: string; forGood: boolean }

/**
 * What the app must do after a payment to deliver the purchase, by sale; defined in `src/screens.ts`. A handler is
 * called again until it no longer returns false. It can run twice for one payment, as another window can notice the
 * payment too.
 */
export type DeliveryHandlers = { [Name in SaleName]?: (item: string, took: CheckSuccess) => Promise<DeliveryResult> }
let deliveries: DeliveryHandlers = {}
/** Must be called before any screen can continue a payment. */
export const setDeliveryHandlers = (given: DeliveryHandlers) => (deliveries = given)

/** Makes simultaneous calls for the same payment share one run and its result. */
function oncePerPayment<More extends unknown[], Result>(
  run: (payment: StartedPayment, ...more: More) => Promise<Result>,
): typeof run {
  const running = new Map<PaymentRecord['id_payment'], Promise<Result>>()
  return (payment, ...more) => {
    const { id_payment } = payment
    const work = running.get(id_payment) ?? run(payment, ...more).finally(() => running.delete(id_payment))
    running.set(id_payment, work)
    return work
  }
}

export const deliverPurchase = oncePerPayment(
  async ({ sale, item }, took: CheckSuccess) => (await deliveries[sale]?.(item, took)) ?? true,
)

/** The screens that poll for their own payment and show its outcome themselves, by payment id. */
export const pollingScreens = new Map<PaymentRecord['id_payment'], Screen>()

/** Stores the outcome of a delivery, and shows it in a banner on the top screen, as the user may have left the paying one. */
export function showDeliveryResult(payment: StartedPayment, delivered: Exclude<DeliveryResult, false>): void {
  const { sale, item, id_payment, stands } = payment
  const { ai }: SaleDefinition = SALE_DEFINITIONS[sale]
  const memory = paymentMemory(sale, item)
  if (delivered !== true) {
    const { refused, forGood } = delivered
    if (stands === 'refused' && !forGood) return // the user has already been told
    memory.save(payment, forGood ? 'done' : 'refused')
    return screens.top()?.showBanner(refused)
  }
  memory.save(payment, 'done')
  if (wasPaidBeforeReload(payment, screens.top())) return // the restored screen opens the receipt itself
  if (!ai) void askReceipt(String(id_payment)) // marks the receipt as read; otherwise the next store payment would open it
  screens.top()?.showBanner('支付成功', 1)
}

// ---- Payments from before a page reload ----

/** Returns whether the page was reloaded since this screen opened WeChat: the tap that waited for the payment is gone. */
const wasPaidBeforeReload = ({ from }: StartedPayment, screen: Screen | undefined): boolean =>
  !!screen?.isRestored && screen.id === from

/** Returns the payment that the screen was waiting for when the page was reloaded, once WeChat has the money. */
export const paymentBeforeReload = (screen: Screen): StartedPayment | undefined =>
  payments()
    .all()
    .find(
      (one) =>
        (one.stands === 'done' || (one.stands === 'taken' && isPaidButNotDelivered(one))) &&
        wasPaidBeforeReload(one, screen) &&
        !pollingScreens.has(one.id_payment),
    )

/** Makes sure that a covered screen opens no receipt after a page reload, for sales that end when it's covered. */
export function forgetPaymentScreen(screen: Screen): void {
  for (const payment of payments().all()) {
    const { sale, item, from, stands } = payment
    if (from === screen.id && (SALE_DEFINITIONS[sale] as SaleDefinition).endsWhenCovered)
      paymentMemory(sale, item).save({ ...payment, from: undefined }, stands)
  }
}

// ---- Checks by the app itself ----

/** Payments for which WeChat was opened and nothing has been delivered yet. */
const pendingPayments = () =>
  payments()
    .all()
    .filter(({ stands }) => ['open', 'taken', 'refused'].includes(stands))

/**
 * Checks one payment, and delivers the purchase if it's paid. Returns whether the delivery is settled: done, or refused
 * for good. `undefined` if the payment may never have been made.
 */
const checkPayment = oncePerPayment(async (payment): Promise<boolean | undefined> => {
  const { sale, item, id_payment } = payment
  const { ai, secondCheck }: SaleDefinition = SALE_DEFINITIONS[sale]
  const memory = paymentMemory(sale, item)
  const paid =
    isRecordPaid((await memory.ask(payment))?.data, { ai }) || isRecordPaid((await secondCheck?.ask(item))?.data)
  if (!paid) return isPaidButNotDelivered(payment) ? false : undefined
  const delivered = await deliverPurchase(payment, (response) => response?.res === 's')
  const last = memory.get()
  // Another window or screen may have delivered the purchase and told the user meanwhile.
  if (delivered && last?.id_payment === id_payment && last.stands !== 'done') showDeliveryResult(last, delivered)
  return typeof delivered === 'boolean' ? delivered : delivered.forGood
})

/** Pending payments that no visible screen polls for. */
const unwatchedPayments = () =>
  pendingPayments().filter(({ id_payment }) => !pollingScreens.get(id_payment)?.state.shown)

/**
 * Checks the pending payments of a sale, for features that depend on the purchase. Returns whether all of them are
 * settled, or `undefined` if nothing paid is pending.
 */
export async function deliverPendingPurchases(sale: SaleName): Promise<boolean | undefined> {
  const found = await Promise.all(
    unwatchedPayments()
      .filter((payment) => payment.sale === sale)
      .map(checkPayment),
  )
  const paid = found.filter((one) => one !== undefined)
  return paid.length ? paid.every(Boolean) : undefined
}

async function checkPendingPayments(): Promise<void> {
  const open = unwatchedPayments()
  if (open.length && (await renewSession()) && (await Promise.all(open.map(checkPayment))).includes(true))
    refreshTopScreen()
  scheduleNextCheck()
}

let nextCheck: ReturnType<typeof setTimeout> | undefined

/** Plans the next check without a tap: a lot is lost if its paid fee isn't noticed before the deadline. Intervals grow. */
function scheduleNextCheck(): void {
  clearTimeout(nextCheck)
  const youngest = Math.min(...pendingPayments().map(({ since }) => Math.abs(Date.now() - since)))
  const pause = Math.min(Math.max(1_500, youngest / 2), 3_600_000) // setTimeout can't wait longer than 24 days
  if (youngest < Infinity) nextCheck = setTimeout(checkPendingPayments, pause)
}

/** Starts the checks of pending payments: now, after a sign-in, when the app resumes, and when the network returns. */
export function watchPayments(): void {
  watch(windowUserId, () => void checkPendingPayments(), { immediate: true })
  device.onResume(() => void checkPendingPayments())
  addEventListener('online', () => void checkPendingPayments())
}
