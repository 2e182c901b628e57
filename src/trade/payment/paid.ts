import { device } from '../../platform/device'
import { type Screen, screens, showAgain } from '../../shell/navigation'
import { remembered } from '../../shell/remembered'
import type { Answer } from '../../shell/server'
import { renewSession } from '../../shell/user'
import { askPayment, askReceipt, isPaid, type PaymentRecord, type Sale, type SaleName, SALES } from './api'

/**
 * What was paid through WeChat is delivered, whatever became of the screen. As long as that is there, it asks for its
 * payment itself (`wechat_pay.ts`). For all others the app asks: at its start, on each return to it, now and then, and by
 * `arrived` whenever something depends on one.
 */
export interface Begun extends PaymentRecord {
  sale: SaleName
  /** What is bought: the id of its plan, fee or order. */
  item: string
  /** What it cost then. */
  price?: number
  /** How much of it the user had before, as far as he had been told. */
  had?: number
  /** The id of the screen from which WeChat was opened. */
  from?: number
  /**
   * `made`: not paid, as far as anybody says. `open`: WeChat is in front, and nobody knows. `taken`: the money has gone,
   * and what was bought isn't there yet. `late`: the same of what is asked for only once, and that has been done. `done`:
   * it is there.
   */
  stands: 'made' | 'open' | 'taken' | 'late' | 'done'
}

/** Whether the money has gone, while what it was for isn't there yet. */
export const isTaken = ({ stands }: Pick<Begun, 'stands'>): boolean => stands === 'taken' || stands === 'late'
export const WAITS = '您已付款，正在等待支付结果，请勿重复支付'

/** What hasn't been paid, as far as anybody says, is begun anew after a day. */
const payments = () => remembered<Begun>('wechat', ({ stands }) => stands === 'made')

/** So long the news of a payment stands in the banner, and whoever buys the same again has only been too quick for it. */
const NEWS = 10_000

/** The last payment for one thing. */
export function begunPayment(sale: SaleName, item: number | string) {
  const thing = `${sale} ${item}`
  const own = payments()
  const { single, once, ai }: Sale = SALES[sale]
  const memory = {
    /** What is there already is known only while that is news; but for good where nobody buys twice. */
    get(): Begun | undefined {
      const last = own.get(thing)
      return last?.stands === 'done' && !single && Date.now() - last.since > NEWS ? undefined : last
    },
    keep(payment: PaymentRecord & Partial<Begun>, stands: Begun['stands']): Begun {
      const begun = { ...payment, sale, item: String(item), stands }
      own.keep(thing, begun)
      if (stands === 'taken') lookLater()
      return begun
    },
    /** Unless a later one has been begun since. */
    forget({ id_payment }: PaymentRecord): void {
      if (own.get(thing)?.id_payment === id_payment) own.forget(thing)
    },
    /** Asks for a payment once, and remembers what has come out. */
    async ask(payment: Begun): Promise<Answer<PaymentRecord | null> | undefined> {
      const answer = await askPayment(sale, payment.id_payment)
      const last = own.get(thing)
      if (answer?.res !== 's' || last?.id_payment !== payment.id_payment) return answer
      const paid = isPaid(answer.data, { ai })
      if (paid && !isTaken(last) && last.stands !== 'done') memory.keep(last, 'taken')
      if (!paid && last.stands === 'open') memory.keep(last, 'made')
      if (!paid && last.stands === 'taken' && once) memory.keep(last, 'late')
      return answer
    },
  }
  return memory
}

type Took = (answer: Answer | undefined) => boolean

/** Whether what was bought is there; or why it never will be, in words for its user. */
type Delivered = boolean | string

/**
 * What the app itself has to do once the server has the money, by the sale; `screens.ts` has the table. It is done again
 * until that has come to an end, and may be done twice, for others can find out too that it has been paid.
 */
export type Deliveries = { [Name in SaleName]?: (item: string, took: Took) => Promise<Delivered> }
let deliveries: Deliveries = {}
/** Before any screen can go on with a payment. */
export const deliverBy = (given: Deliveries) => (deliveries = given)

/** Who wants the same work done for a payment meanwhile waits for the same end. */
function shared<More extends unknown[], Result>(run: (payment: Begun, ...more: More) => Promise<Result>): typeof run {
  const running = new Map<PaymentRecord['id_payment'], Promise<Result>>()
  return (payment, ...more) => {
    const { id_payment } = payment
    const work = running.get(id_payment) ?? run(payment, ...more).finally(() => running.delete(id_payment))
    running.set(id_payment, work)
    return work
  }
}

export const deliver = shared(async ({ sale, item }, took: Took) => (await deliveries[sale]?.(item, took)) ?? true)

/** The screens that ask for a payment themselves, and say there what has become of it. */
export const asking = new Map<PaymentRecord['id_payment'], Screen>()

/** What has been paid, and nobody else asks for. */
const onTheWay = () =>
  payments()
    .all()
    .filter(({ stands, id_payment }) => stands === 'taken' && !asking.get(id_payment)?.state.shown)

/** Asks once for a payment, and tells whether what it was for is there now. */
const look = shared(async (payment) => {
  const { sale, item, id_payment } = payment
  const { ai, also }: Sale = SALES[sale]
  const memory = begunPayment(sale, item)
  const paid = isPaid((await memory.ask(payment))?.data, { ai }) || isPaid((await also?.ask(item))?.data)
  const delivered = paid && (await deliver(payment, (answer) => answer?.res === 's'))
  if (!delivered) return false
  const last = memory.get()
  if (last?.id_payment === id_payment && last.stands !== 'done') announce(payment, delivered) // or he has been told elsewhere
  return true
})

/** The page has been loaded anew since WeChat was opened from this screen, and with it the tap has gone that would go on. */
const isLeft = ({ from }: Begun, screen: Screen | undefined): boolean => !!screen?.reopened && screen.id === from

/** What has been paid for from there. */
export const leftOn = (screen: Screen): Begun | undefined =>
  payments()
    .all()
    .find(
      (begun) => (isTaken(begun) || begun.stands === 'done') && isLeft(begun, screen) && !asking.has(begun.id_payment),
    )

/** Who covers the screen gets no receipt there, of some sales. */
export function cover(screen: Screen): void {
  for (const payment of payments().all()) {
    const { sale, item, from, stands } = payment
    if (from === screen.id && (SALES[sale] as Sale).shy)
      begunPayment(sale, item).keep({ ...payment, from: undefined }, stands)
  }
}

/**
 * What was bought is there, and its user has gone on: he reads it wherever he is, in place of the receipt. So he does when he
 * has paid for nothing.
 */
export function announce(payment: Begun, delivered: Delivered): void {
  const { sale, item, id_payment } = payment
  const { ai }: Sale = SALES[sale]
  begunPayment(sale, item).keep(payment, 'done')
  if (typeof delivered === 'string') return screens.top()?.banner(delivered)
  if (isLeft(payment, screens.top())) return // it goes on to the receipt itself
  if (!ai) void askReceipt(String(id_payment)) // it counts as read: the next one would end in its receipt
  screens.top()?.banner('支付成功', 1)
}

/**
 * For whatever depends on something that may have been paid for: whether it has arrived now. Undefined when none was on its
 * way.
 */
export async function arrived(sale: SaleName): Promise<boolean | undefined> {
  const paid = onTheWay().filter((payment) => payment.sale === sale)
  return paid.length ? (await Promise.all(paid.map(look))).every(Boolean) : undefined
}

/** What may have been paid for from the screen on top: the marketplace can hear of it later than the page is back. */
const perhaps = () =>
  payments()
    .all()
    .filter((payment) => ['open', 'made'].includes(payment.stands) && isLeft(payment, screens.top()))

async function lookAround(left: Begun[] = perhaps()): Promise<void> {
  const paid = [...left, ...onTheWay()]
  if (paid.length && (await renewSession()) && (await Promise.all(paid.map(look))).includes(true)) showAgain()
  lookLater()
}

let next: ReturnType<typeof setTimeout> | undefined

/** Some things don't wait for their user to ask: a lot is lost with its deadline. The longer it takes, the rarer. */
function lookLater(): void {
  clearTimeout(next)
  const ages = (of: (Begun & { since: number })[]) => of.map(({ since }) => Date.now() - since)
  const taken = payments()
    .all()
    .filter(({ stands }) => stands === 'taken')
  const pauses = [
    ...ages(taken).map((age) => Math.max(NEWS, age)),
    ...ages(perhaps()).map((age) => Math.max(1_500, age / 2)),
  ]
  if (pauses.length) next = setTimeout(lookAround, Math.min(...pauses))
}

/** From the start of the app on. What the phone's end has left open is asked for once; what was broken off, never. */
export function watchPaid(): void {
  const open = ({ stands }: Begun) => stands === 'open'
  void lookAround(payments().all().filter(open))
  device.onResume(() => void lookAround())
}
