import type { PaymentRecord } from '../../src/trade/payment/api'
import type { Person, World } from './world'

/** Something that a user buys from the platform and pays for through WeChat, such as coins or a store membership. */
export interface Bill {
  buyer: Person
  /** Kind of sale: "recharge", "icshop", "serv" … The paths of the payment requests contain this text. */
  kind: string
  /** Price in 1/1,000 yuan. */
  money: number
  /** Further fields of the payment record, such as `id_use`. */
  also?: Partial<PaymentRecord>
  /** Returns whether the bill can still be paid. Without this function it always can. */
  open?: () => boolean
  /** Delivers what was paid for. May set `ltm_expire` in the payment record. */
  paid: (payment: PaymentRecord) => void
}

interface KnownPayment {
  bill: Bill
  payment: PaymentRecord
  /** Whether the app has loaded the payment since it was paid. The request for the last store payment skips such payments. */
  read?: true
}

const bills = () => new Map<string, Bill>()
/** All payments through WeChat, keyed by `id_payment`. */
export const wechatPayments = () => new Map<string, KnownPayment>()

/** Adds a bill. Returns its `id_ref`, with which the app starts the payment. */
export function addBill(world: World, bill: Bill, id_ref: number | string = world.newId()): number | string {
  world.data(bills).set(`${bill.kind} ${id_ref}`, bill)
  return id_ref
}

/** Starts a payment of a bill. Returns undefined if the user has no such bill or can't pay it any more. */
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

/** Marks a payment as paid, and delivers what was bought. Called when the simulated WeChat has received the money. */
export function settlePayment(world: World, id_payment: string): void {
  const known = world.data(wechatPayments).get(id_payment)
  if (!known || known.payment.state_pay === 2) return
  const { bill, payment } = known
  const ltm_pay = world.now()
  Object.assign(payment, { state_pay: 2, pay_flag: 2, ltm_pay, pay_no: `42000${ltm_pay}${payment.id_payment}` })
  bill.paid(payment)
}
