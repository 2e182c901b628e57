import type { PaymentRecord } from '../../src/trade/payment/api'
import type { Person, World } from './world'

/** Something that the platform sells to somebody, and that he pays through WeChat. */
export interface Bill {
  buyer: Person
  /** The path word of its payments: "recharge", "icshop", "serv" … */
  kind: string
  /** What it costs, in 1/1,000 yuan. */
  money: number
  /** What else its payment record tells, such as `id_use`. */
  also?: Partial<PaymentRecord>
  /** Whether it can still be paid, where that ends. */
  open?: () => boolean
  /** Books what was bought. May set `ltm_expire`. */
  paid: (payment: PaymentRecord) => void
}

interface KnownPayment {
  bill: Bill
  payment: PaymentRecord
  /** Somebody has seen its receipt. */
  read?: true
}

const bills = () => new Map<string, Bill>()
/** By `id_payment`. */
export const wechatPayments = () => new Map<string, KnownPayment>()

/** Puts something up for payment, and gives the `id_ref` by which the app pays it. */
export function addBill(world: World, bill: Bill, id_ref: number | string = world.newId()): number | string {
  world.data(bills).set(`${bill.kind} ${id_ref}`, bill)
  return id_ref
}

/** An attempt to pay a bill. */
export function addPayment(world: World, buyer: Person, kind: string, id_ref: unknown): PaymentRecord | undefined {
  const bill = world.data(bills).get(`${kind} ${id_ref}`)
  if (bill?.buyer !== buyer || bill.open?.() === false) return undefined
  const payment: PaymentRecord = {
    id_payment: world.newId(),
    id_ref: String(id_ref),
    money: bill.money,
    state_pay: 1,
    ...bill.also,
  }
  world.data(wechatPayments).set(String(payment.id_payment), { bill, payment })
  return payment
}

/** WeChat has taken the money. */
export function settlePayment(world: World, id_payment: string): void {
  const known = world.data(wechatPayments).get(id_payment)
  if (!known || known.payment.state_pay === 2) return
  const { bill, payment } = known
  const ltm_pay = world.now()
  Object.assign(payment, { state_pay: 2, pay_flag: 2, ltm_pay, pay_no: `42000${ltm_pay}${payment.id_payment}` })
  bill.paid(payment)
}
