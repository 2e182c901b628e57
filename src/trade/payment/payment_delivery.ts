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
 * What was paid through WeChat is delivered, whatever became of the screen, and nothing is paid twice. The device remembers
 * the last payment for each thing, and how it stands:
 *
 *              what is known                          the next tap                       meanwhile
 *     made     nobody has paid it                     asks, and goes on with it          nobody asks; a day ends it
 *     open     WeChat was opened for it, no more      the same                           the app asks; after a day: made
 *     taken    the money has gone, nothing has come   waits for it                       its screen asks, or else the app
 *     late     the same, where it is asked for once   asks once more                     nobody asks
 *     refused  paid, and not to be had for now        tries again                        the app tries again
 *     done     it is there, or will never be          buys anew, unless `findRecentPurchase`    a day ends it; never if it's `boughtOnce`
 *
 * The screen asks as long as it shows (`wechat_pay.ts`). The app asks at its start, at each return to it, whenever something
 * depends on it (`deliverPendingPurchases`), and in between ever more rarely. Nobody waits longer than a day for money that has gone: the next
 * tap asks for it once more, and then its user decides. So he does when the server takes no money for an `open` one any more.
 */
export interface StartedPayment extends PaymentRecord {
  sale: SaleName
  /** What is bought: the id of its plan, fee or order. */
  item: string
  /** What it cost then. */
  price?: number
  /** How much of it the user had before, as far as he had been told. */
  had?: number
  /** The id of the screen from which WeChat was opened. */
  from?: number
  stands: 'made' | 'open' | 'taken' | 'late' | 'refused' | 'done'
  /** Since when it stands so. */
  since: number
  /** Its user has been led on to it, and not only told in a banner. */
  seen?: boolean
}

/** Whether the money has gone, while what it was for isn't there yet. */
export const isPaidButNotDelivered = (begun: StartedPayment): boolean =>
  ['taken', 'late'].includes(begun.stands) && !isOverDayOld(begun)
export const ALREADY_PAID = '您已付款，正在等待支付结果，请勿重复支付'

const isSingle = (sale: SaleName): boolean => !!(SALE_DEFINITIONS[sale] as SaleDefinition).boughtOnce
const payments = () =>
  userStorage<Omit<StartedPayment, 'since'>>(
    'wechat',
    ({ sale, stands }) => stands === 'made' || (stands === 'done' && !isSingle(sale)),
  )

/** The last payment for one thing. */
export function paymentMemory(sale: SaleName, item: number | string) {
  const thing = `${sale} ${item}`
  const own = payments()
  const { checkedOnce, ai }: SaleDefinition = SALE_DEFINITIONS[sale]
  const memory = {
    get: (): StartedPayment | undefined => own.get(thing),
    save(payment: PaymentRecord & Partial<StartedPayment>, stands: StartedPayment['stands']): StartedPayment {
      const since = payment.stands === stands ? payment.since : undefined
      own.save(thing, { ...payment, sale, item: String(item), stands }, since)
      lookLater()
      return own.get(thing)!
    },
    /** Unless a later one has been begun since. */
    remove({ id_payment }: PaymentRecord): void {
      if (own.get(thing)?.id_payment === id_payment) own.remove(thing)
    },
    /** Asks for a payment once, and remembers what has come out. */
    async ask(payment: StartedPayment): Promise<ApiResponse<PaymentRecord | null> | undefined> {
      const response = await askPayment(sale, payment.id_payment)
      const last = own.get(thing)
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

/** So long the news of a payment stands in the banner: who comes to buy the same meanwhile has only been too quick for it. */
const NEWS = 10_000

/**
 * What a screen goes on to instead of selling: the money has gone, or what was bought has come since that screen was opened,
 * perhaps in another window.
 */
export function findRecentPurchase(opened: number, sale: SaleName, item: number | string): StartedPayment | undefined {
  const { anyOneIsEnough }: SaleDefinition = SALE_DEFINITIONS[sale]
  // What seems to come only later was bought while the clock was wrong.
  const isNews = ({ since, seen }: StartedPayment) => since + (seen ? 0 : NEWS) > opened && since <= Date.now()
  return payments()
    .all()
    .filter((one) => one.sale === sale && (anyOneIsEnough || one.item === String(item)))
    .find((one) => isPaidButNotDelivered(one) || (one.stands === 'done' && (isSingle(sale) || isNews(one))))
}

type CheckSuccess = (response: ApiResponse | undefined) => boolean

/** Whether what was bought is there; or why the servers won't give it, for good or as long as nothing changes. */
export type DeliveryResult = boolean | { refused: string; forGood: boolean }

/**
 * What the app itself has to do once the server has the money, by the sale; `screens.ts` has the table. It is done again
 * until that has come to an end, and may be done twice, for others can find out too that it has been paid.
 */
export type DeliveryHandlers = { [Name in SaleName]?: (item: string, took: CheckSuccess) => Promise<DeliveryResult> }
let deliveries: DeliveryHandlers = {}
/** Before any screen can go on with a payment. */
export const setDeliveryHandlers = (given: DeliveryHandlers) => (deliveries = given)

/** Who wants the same work done for a payment meanwhile waits for the same end. */
function shared<More extends unknown[], Result>(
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

export const deliverPurchase = shared(
  async ({ sale, item }, took: CheckSuccess) => (await deliveries[sale]?.(item, took)) ?? true,
)

/** The screens that ask for a payment themselves, and say there what has become of it. */
export const pollingScreens = new Map<PaymentRecord['id_payment'], Screen>()

/** Its user has gone on, or there is nothing to go on to: he reads wherever he is what has become of it. */
export function showDeliveryResult(payment: StartedPayment, delivered: Exclude<DeliveryResult, false>): void {
  const { sale, item, id_payment, stands } = payment
  const { ai }: SaleDefinition = SALE_DEFINITIONS[sale]
  const memory = paymentMemory(sale, item)
  if (delivered !== true) {
    const { refused, forGood } = delivered
    if (stands === 'refused' && !forGood) return // he knows
    memory.save(payment, forGood ? 'done' : 'refused')
    return screens.top()?.showBanner(refused)
  }
  memory.save(payment, 'done')
  if (isLeft(payment, screens.top())) return // it goes on to the receipt itself
  if (!ai) void askReceipt(String(id_payment)) // it counts as read: the next one would end in its receipt
  screens.top()?.showBanner('支付成功', 1)
}

// ---- A page that was loaded anew ----

/** The page has been loaded anew since WeChat was opened from this screen, and with it the tap has gone that would go on. */
const isLeft = ({ from }: StartedPayment, screen: Screen | undefined): boolean =>
  !!screen?.isRestored && screen.id === from

/** What has been paid for from there. */
export const paymentBeforeReload = (screen: Screen): StartedPayment | undefined =>
  payments()
    .all()
    .find(
      (one) =>
        (one.stands === 'done' || (one.stands === 'taken' && isPaidButNotDelivered(one))) &&
        isLeft(one, screen) &&
        !pollingScreens.has(one.id_payment),
    )

/** Who covers the screen gets no receipt there, of some sales. */
export function forgetPaymentScreen(screen: Screen): void {
  for (const payment of payments().all()) {
    const { sale, item, from, stands } = payment
    if (from === screen.id && (SALE_DEFINITIONS[sale] as SaleDefinition).endsWhenCovered)
      paymentMemory(sale, item).save({ ...payment, from: undefined }, stands)
  }
}

// ---- The app asks ----

/** For what WeChat was opened, and nothing has come of that yet. */
const onTheWay = () =>
  payments()
    .all()
    .filter(({ stands }) => ['open', 'taken', 'refused'].includes(stands))

/** Asks once for a payment, and tells whether what it was for is there now; nothing when it may never have been paid. */
const look = shared(async (payment): Promise<boolean | undefined> => {
  const { sale, item, id_payment } = payment
  const { ai, secondCheck }: SaleDefinition = SALE_DEFINITIONS[sale]
  const memory = paymentMemory(sale, item)
  const paid =
    isRecordPaid((await memory.ask(payment))?.data, { ai }) || isRecordPaid((await secondCheck?.ask(item))?.data)
  if (!paid) return isPaidButNotDelivered(payment) ? false : undefined
  const delivered = await deliverPurchase(payment, (response) => response?.res === 's')
  const last = memory.get()
  if (delivered && last?.id_payment === id_payment && last.stands !== 'done') showDeliveryResult(last, delivered) // or he has been told elsewhere
  return typeof delivered === 'boolean' ? delivered : delivered.forGood
})

/** Nobody else asks for these. */
const unasked = () => onTheWay().filter(({ id_payment }) => !pollingScreens.get(id_payment)?.state.shown)

/**
 * For whatever depends on something that may have been paid for: whether it has arrived now. Undefined when none was on its
 * way.
 */
export async function deliverPendingPurchases(sale: SaleName): Promise<boolean | undefined> {
  const found = await Promise.all(
    unasked()
      .filter((payment) => payment.sale === sale)
      .map(look),
  )
  const paid = found.filter((one) => one !== undefined)
  return paid.length ? paid.every(Boolean) : undefined
}

async function lookAround(): Promise<void> {
  const open = unasked()
  if (open.length && (await renewSession()) && (await Promise.all(open.map(look))).includes(true)) refreshTopScreen()
  lookLater()
}

let next: ReturnType<typeof setTimeout> | undefined

/** Some things don't wait for their user to ask: a lot is lost with its deadline. The longer it takes, the rarer. */
function lookLater(): void {
  clearTimeout(next)
  const youngest = Math.min(...onTheWay().map(({ since }) => Math.abs(Date.now() - since)))
  const pause = Math.min(Math.max(1_500, youngest / 2), 3_600_000) // a timer can't take more than 24 days
  if (youngest < Infinity) next = setTimeout(lookAround, pause)
}

/** From the start of the app on. */
export function watchPayments(): void {
  watch(windowUserId, () => void lookAround(), { immediate: true })
  device.onResume(() => void lookAround())
  addEventListener('online', () => void lookAround())
}
