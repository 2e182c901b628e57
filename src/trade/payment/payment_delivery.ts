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
 * A WeChat payment, as stored on the device. This file delivers what was paid for, even if the user has left the screen or
 * closed the app, and prevents double payments. For each item, the device stores the last payment, with its state in
 * `stands`:
 *
 *     state    meaning                                the next tap on "buy"         without a tap
 *     made     created, not paid                      checks and continues it       nothing; deleted after a day
 *     open     WeChat was opened, outcome unknown     checks and continues it       the app polls; after a day, back to made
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
  /** Only for goods with a balance, such as beans: the balance that the screen showed before this payment. */
  had?: number
  /** The id of the screen that opened WeChat. */
  from?: number
  stands: 'made' | 'open' | 'taken' | 'late' | 'refused' | 'done'
  /** When `stands` last changed, as a timestamp in ms. */
  since: number
  /** For a delivered purchase: true if the user saw the receipt, undefined if only a short banner reported the success. */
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

/** Returns functions to read and update the last payment for one item, which the device stores. */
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

/** How long a success banner is visible, in ms. During this time, the user may not have noticed yet that he has paid. */
const UNREAD_MS = 10_000

/**
 * Returns an earlier purchase for which the user must not pay again: it isn't delivered yet, it can be bought only once, or
 * it was delivered after he opened the screen (at `opened`), e.g. because he paid in another window.
 */
export function findRecentPurchase(opened: number, sale: SaleName, item: number | string): StartedPayment | undefined {
  const { anyOneIsEnough }: SaleDefinition = SALE_DEFINITIONS[sale]
  // If `since` lies in the future, the phone's clock was wrong at that time. The purchase then doesn't count as recent.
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
 * Functions that deliver a paid purchase, keyed by sale. `src/screens.ts` defines them. A function is called again as long
 * as it returns false. It can run twice for one payment, because another browser window may deliver the purchase too.
 */
export type DeliveryHandlers = {
  [Name in SaleName]?: (item: string, checkSuccess: CheckSuccess) => Promise<DeliveryResult>
}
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
  async ({ sale, item }, checkSuccess: CheckSuccess) => (await deliveries[sale]?.(item, checkSuccess)) ?? true,
)

/** Screens that poll for their own payment, by payment id. While one is visible, the app doesn't check that payment. */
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
  // After a page reload, the restored screen opens the receipt itself.
  if (wasPaidBeforeReload(payment, screens.top())) return
  // Marks the receipt as read. Otherwise the next payment for a store would open this receipt instead of WeChat.
  if (!ai) void askReceipt(String(id_payment))
  screens.top()?.showBanner('支付成功', 1)
}

// ---- Payments from before a page reload ----

/** Returns whether the page was reloaded after this screen opened WeChat. Then no code waits for the payment any more. */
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

/** For sales with `endsWhenCovered`: a screen that was covered must not open the receipt after a page reload. */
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
  // Skipped if another window or screen has meanwhile delivered the purchase and told the user.
  if (delivered && last?.id_payment === id_payment && last.stands !== 'done') showDeliveryResult(last, delivered)
  return typeof delivered === 'boolean' ? delivered : delivered.forGood
})

/** Pending payments that no visible screen polls for. */
const unwatchedPayments = () =>
  pendingPayments().filter(({ id_payment }) => !pollingScreens.get(id_payment)?.state.shown)

/**
 * Checks the pending payments of a sale, and delivers the paid purchases. Features that need such a purchase call this
 * first. Returns true if all are now delivered or refused for good, false if one is still pending, and undefined if no paid
 * purchase was pending.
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
 * Schedules the next automatic check, at growing intervals. Without these checks, the app could notice a paid consulting
 * fee too late, and the buyer would lose the lot that he has won.
 */
function scheduleNextCheck(): void {
  clearTimeout(nextCheck)
  const youngest = Math.min(...pendingPayments().map(({ since }) => Math.abs(Date.now() - since)))
  const pause = Math.min(Math.max(1_500, youngest / 2), 3_600_000) // at most an hour; setTimeout fails above 24 days
  if (youngest < Infinity) nextCheck = setTimeout(checkPendingPayments, pause)
}

/** Starts the checks of pending payments: now, after a sign-in, when the app resumes, and when the network returns. */
export function watchPayments(): void {
  watch(windowUserId, () => void checkPendingPayments(), { immediate: true })
  device.onResume(() => void checkPendingPayments())
  addEventListener('online', () => void checkPendingPayments())
}
