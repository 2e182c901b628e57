import { watch } from 'vue'
import { device } from '../../platform/device'
import { refreshTopScreen, type Screen, screens } from '../../shell/navigation'
import type { ApiResponse } from '../../shell/server'
import { renewSession } from '../../shell/session'
import { windowUserId } from '../../shell/store'
import { isOverDayOld, userStorage } from '../../shell/user_storage'
import {
  askPayment,
  isRecordPaid,
  type PaymentRecord,
  SALE_DEFINITIONS,
  type SaleDefinition,
  type SaleName,
  takeReceipt,
} from './api'

/**
 * A WeChat payment, as stored on the device. The device keeps the last payment for each item. So what was paid for is
 * delivered even if the user leaves the screen or closes the app, and nobody pays twice. `stands` is the payment's state:
 *
 *     state    meaning                                if the user taps "buy" again   otherwise
 *     made     created, not paid                      checked, then continued        deleted after a day
 *     open     WeChat was opened, outcome unknown     checked, then continued        checked; after a day, "made" again
 *     taken    WeChat has the money                   the user waits for delivery    checked until it is delivered
 *     late     like "taken", after a check in vain    checked once more              not checked
 *     refused  paid, but delivery refused for now     delivery tried again           delivery tried again
 *     done     delivered, or refused for good         usually bought again           deleted after a day, unless `boughtOnce`
 *
 * The screen that opened WeChat checks the payment while it is visible (`wechat_pay.ts`). Otherwise, the app does: when it
 * starts or resumes, when the network returns, when a feature depends on the purchase (`deliverPendingPurchases`), and at
 * growing intervals. In sales with `checkedOnce`, the app asks the server only once. If the server doesn't know of the money
 * yet, the state becomes "late".
 *
 * If the server still doesn't know of the money after a day, the next tap on "buy" asks the user whether to pay again. He is
 * also asked if the server no longer accepts money for an "open" payment.
 */
export interface StartedPayment extends PaymentRecord {
  sale: SaleName
  /** The id of the plan, fee or order that is bought. */
  item: string
  /** The price when the payment was created, in 1/1,000 yuan. */
  price?: number
  /** Only for beans, the AI assistant's currency: the user's balance before this payment. */
  had?: number
  /** The id of the screen that opened WeChat. After a page reload, this screen shows the receipt. */
  from?: number
  stands: 'made' | 'open' | 'taken' | 'late' | 'refused' | 'done'
  /** When `stands` last changed, as a timestamp in ms. */
  since: number
  /** For a delivered purchase: true if the user saw the receipt, undefined if only a short banner reported the success. */
  seen?: boolean
}

/** Returns whether WeChat took the money within the last day and the purchase still has to be delivered. */
export const isPaidButNotDelivered = (begun: StartedPayment): boolean =>
  ['taken', 'late'].includes(begun.stands) && !isOverDayOld(begun)
export const ALREADY_PAID = '您已付款，正在等待支付结果，请勿重复支付'

const isBoughtOnce = (sale: SaleName): boolean => !!(SALE_DEFINITIONS[sale] as SaleDefinition).boughtOnce
const payments = () =>
  userStorage<Omit<StartedPayment, 'since'>>(
    'wechat',
    ({ sale, stands }) => stands === 'made' || (stands === 'done' && !isBoughtOnce(sale)),
  )

/** Returns functions that read and change the last payment for one item. The payment is stored on the device. */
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
    /** Asks the server once whether the payment is paid, and updates the stored state (`stands`). */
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

/** How long a success banner is visible, in ms. Until it has gone, the user may not know yet that he has paid. */
const UNREAD_MS = 10_000

/**
 * Finds an earlier purchase because of which the user must not pay again: it isn't delivered yet, it can be bought only
 * once, or it was delivered after the user opened the screen (at the time `opened`), for example because he paid in
 * another window.
 */
export function findRecentPurchase(opened: number, sale: SaleName, item: number | string): StartedPayment | undefined {
  const { anyOneIsEnough }: SaleDefinition = SALE_DEFINITIONS[sale]
  // If `since` is in the future, the phone's clock was wrong when it was stored. Such a purchase must not count as recent:
  // otherwise the user couldn't buy the item again until that date.
  const isRecent = ({ since, seen }: StartedPayment) => since + (seen ? 0 : UNREAD_MS) > opened && since <= Date.now()
  return payments()
    .all()
    .filter((one) => one.sale === sale && (anyOneIsEnough || one.item === String(item)))
    .find((one) => isPaidButNotDelivered(one) || (one.stands === 'done' && (isBoughtOnce(sale) || isRecent(one))))
}

type CheckSuccess = (response: ApiResponse | undefined) => boolean

/** True: delivered. False: not yet. Object: the servers refused the delivery; unless `forGood` is true, it is retried. */
export type DeliveryResult = boolean | { refused: string; forGood: boolean }

/**
 * Functions that deliver what was paid for, e.g. unlock the features of a store. `src/screens.ts` defines one for each
 * kind of sale that needs it. A function is called again as long as it returns false. It can run twice for one payment,
 * because another browser window may deliver the purchase too.
 */
export type DeliveryHandlers = {
  [Name in SaleName]?: (item: string, checkSuccess: CheckSuccess) => Promise<DeliveryResult>
}
let deliveries: DeliveryHandlers = {}
/** Must be called before any screen can continue a payment. */
export const setDeliveryHandlers = (given: DeliveryHandlers) => (deliveries = given)

/** Wraps a function so that simultaneous calls for the same payment run it only once and share the result. */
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
  async ({ sale, item }, checkSuccess: CheckSuccess) => (await deliveries[sale]?.(item, checkSuccess)) ?? true,
)

/**
 * Screens that are polling the server for a payment, keyed by payment id. While such a screen is visible, the app doesn't
 * check the payment itself.
 */
export const pollingScreens = new Map<PaymentRecord['id_payment'], Screen>()

/** Stores the outcome of a delivery, and shows it on the top screen: the user may have left the screen where he paid. */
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
  // No banner if the page was reloaded during the payment: the restored screen then shows the receipt.
  if (wasOpenedBeforeReload(payment, screens.top())) return
  // Makes the server count the receipt as read. Otherwise the next payment for a store would open this receipt instead of
  // WeChat.
  if (!ai) void takeReceipt(String(id_payment))
  screens.top()?.showBanner('支付成功', 1)
}

// ---- Payments that were started before a page reload ----

/**
 * Returns whether the page was reloaded after `screen` had opened WeChat for this payment. The reload has ended the code
 * that waited for the payment, so the restored screen must show the receipt.
 */
const wasOpenedBeforeReload = ({ from }: StartedPayment, screen: Screen | undefined): boolean =>
  !!screen?.isRestored && screen.id === from

/** Returns the payment that `screen` was waiting for when the page was reloaded, if WeChat has the money. */
export const paymentBeforeReload = (screen: Screen): StartedPayment | undefined =>
  payments()
    .all()
    .find(
      (one) =>
        (one.stands === 'done' || (one.stands === 'taken' && isPaidButNotDelivered(one))) &&
        wasOpenedBeforeReload(one, screen) &&
        !pollingScreens.has(one.id_payment),
    )

/**
 * Forgets that `screen` opened WeChat, so that it doesn't open the receipt after a page reload. Called when another
 * screen covers it; affects only sales with `endsWhenCovered`.
 */
export function forgetPaymentScreen(screen: Screen): void {
  for (const payment of payments().all()) {
    const { sale, item, from, stands } = payment
    if (from === screen.id && (SALE_DEFINITIONS[sale] as SaleDefinition).endsWhenCovered)
      paymentMemory(sale, item).save({ ...payment, from: undefined }, stands)
  }
}

// ---- Checks that the app makes without the payment's screen ----

/** Payments that the app still has to check: WeChat was opened for them, and the user hasn't got what he bought yet. */
const pendingPayments = () =>
  payments()
    .all()
    .filter(({ stands }) => ['open', 'taken', 'refused'].includes(stands))

/**
 * Checks one payment, and delivers the purchase if it's paid. Returns true if it is now delivered or refused for good,
 * false if the delivery is still pending, and undefined if the user may never have paid.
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
  // Does nothing if another window or screen has meanwhile delivered the purchase and told the user.
  if (delivered && last?.id_payment === id_payment && last.stands !== 'done') showDeliveryResult(last, delivered)
  return typeof delivered === 'boolean' ? delivered : delivered.forGood
})

/** Pending payments that no visible screen polls for. */
const unwatchedPayments = () =>
  pendingPayments().filter(({ id_payment }) => !pollingScreens.get(id_payment)?.state.shown)

/**
 * Checks the pending payments for one kind of sale, and delivers what is paid. Features that depend on such a purchase
 * call this first. Returns true if all paid purchases are now delivered or refused for good, false if one is still
 * pending, and undefined if no paid purchase was pending.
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

/**
 * Schedules the next check of the pending payments. The pauses grow with the age of the youngest payment. The checks are
 * needed because some deliveries are urgent: a buyer can lose an auction lot if the app notices his paid fee too late.
 */
function scheduleNextCheck(): void {
  clearTimeout(nextCheck)
  const youngest = Math.min(...pendingPayments().map(({ since }) => Math.abs(Date.now() - since)))
  const pause = Math.min(Math.max(1_500, youngest / 2), 3_600_000) // at most an hour; above 24 days, setTimeout fails
  if (youngest < Infinity) nextCheck = setTimeout(checkPendingPayments, pause)
}

/** Checks the pending payments now, and again after each sign-in, when the app resumes, and when the network returns. */
export function watchPayments(): void {
  watch(windowUserId, () => void checkPendingPayments(), { immediate: true })
  device.onResume(() => void checkPendingPayments())
  addEventListener('online', () => void checkPendingPayments())
}
