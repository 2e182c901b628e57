import type { Movement } from '../../src/wallet/statements/movement'
import { startTransaction, type Transaction } from './bank'
import { accountOf, moneyOutsideAccounts, moveMoney, purseOf } from './purses'
import type { World } from './world'

/** Payment data of an order. */
export interface Purchase {
  /** Digits only: in the statement of received money, this tells the app that an entry is a sale and not a penalty. */
  id_order: number | string
  /** Id of the buyer's company, or his user id if he has none. */
  payer: number
  /** Company id of the seller. */
  payee: number
  /** Amount that the buyer pays, in fen. */
  amount: number
  /** The platform's share of `amount`, in fen. */
  serv_fee: number
}

/** A payment for an order, or a penalty that a seller pays to the buyer. The statements of both companies show `entry`. */
export interface Payment {
  payer: number
  payee: number
  entry: Movement
  refund?: { amount: number; splitAmount: number; createTime: number }
  released?: boolean
}

/** All payments, the newest first. Get them with `world.data(payments)`. */
export const payments = (): Payment[] => []

/** Returns the latest payment for an order. */
export const paymentOf = (world: World, id_order: number | string): Payment | undefined =>
  world.data(payments).find(({ entry }) => entry.type === 1 && entry.orderNo === String(id_order))

/**
 * Pays an order from the buyer's balance (`paymentWay` "00") or card ("10"). A card payment first waits for the SMS code, which
 * the app sends to `/zjpay/pay/sms`. The money then goes to the seller's `frozenAmount`, and `paid` is called. If the
 * payment can't start, the function returns an error text.
 */
export function payOrder(
  world: World,
  purchase: Purchase,
  { paymentWay, bindingTxSN }: { paymentWay: string; bindingTxSN?: string },
  paid: () => void,
): Transaction | string {
  const { payer, payee, amount } = purchase
  const purse = purseOf(world, payer)
  const previous = paymentOf(world, purchase.id_order)?.entry
  if (previous && !['21', '40', '50'].includes(String(previous.status))) return '该订单正在付款或已付款，请勿重复支付'
  const card = purse.cards.find((known) => known.bindingTxSN === bindingTxSN && known.status === '30')
  const isByCard = paymentWay === '10'
  if (isByCard && !card) return '请选择已绑定的银行卡'
  if (!isByCard && (paymentWay !== '00' || !purse.account)) return '不支持该支付方式'
  if (!isByCard && purse.account!.balance < amount) return '账户余额不足'
  // Closes an earlier attempt that still waits for its SMS code, so that the order can't be paid twice.
  if (previous?.status === '21') previous.status = '50'

  const entry = { ...entryOf(world, purchase), paymentWay, bindingTxSN: isByCard ? bindingTxSN : undefined }
  world.data(payments).unshift({ payer, payee, entry })
  const settle = () => {
    const seller = accountOf(world, payee)
    const done = isByCard
      ? moveMoney(world, amount, [world.data(moneyOutsideAccounts), 'cards'], [seller, 'frozenAmount'])
      : moveMoney(world, amount, [purse.account!, 'balance'], [seller, 'frozenAmount'])
    if (done) paid()
    return done ? '' : '账户余额不足'
  }
  return startTransaction(world, { entry, card: isByCard ? card : undefined, settle })
}

const entryOf = (world: World, { id_order, amount, serv_fee }: Purchase): Movement => ({
  id: world.newId(),
  createTime: world.now(),
  amount,
  splitAmount: amount - serv_fee,
  status: '10',
  type: 1,
  remark: '订单支付',
  orderNo: String(id_order),
})

/** Books a completed payment without charging the buyer's balance. Used for initial orders and for simulated buyers. */
export function addPastPayment(world: World, purchase: Purchase, paymentWay: string, createTime: number): Payment {
  const { payer, payee, amount } = purchase
  const payment = { payer, payee, entry: { ...entryOf(world, purchase), paymentWay, createTime, status: '30' } }
  moveMoney(world, amount, [world.data(moneyOutsideAccounts), 'cards'], [accountOf(world, payee), 'frozenAmount'])
  const all = world.data(payments)
  const place = all.findIndex(({ entry }) => entry.createTime <= createTime)
  all.splice(place < 0 ? all.length : place, 0, payment)
  return payment
}

/** Releases an order's money to the seller, less the platform's fee. Returns false if there is nothing to release. */
export function payOutSeller(world: World, id_order: number | string): boolean {
  const payment = paymentOf(world, id_order)
  if (!payment || payment.released || !isPaid(payment.entry)) return false
  payment.released = true
  const { amount, splitAmount = amount } = payment.entry
  const remaining = amount - (payment.refund?.amount ?? 0)
  const fee = Math.min(remaining, amount - splitAmount)
  const seller = accountOf(world, payment.payee)
  moveMoney(world, fee, [seller, 'frozenAmount'], [world.data(moneyOutsideAccounts), 'platform'])
  return moveMoney(world, remaining - fee, [seller, 'frozenAmount'], [seller, 'balance'])
}

const isPaid = ({ status }: Movement) => ['30', '60', '70'].includes(String(status))

/**
 * Refunds an order, fully or partly, to the balance or card from which it was paid. The payment's status is 60 (refund in progress)
 * for five seconds, then 70 (refunded). Returns false if no refund is possible, for example because the order already had one.
 */
export function refundOrder(world: World, id_order: number | string, amount?: number): boolean {
  const payment = paymentOf(world, id_order)
  if (!payment || payment.released || payment.entry.status !== '30') return false
  const { entry, payer } = payment
  const refunded = amount ?? entry.amount
  const bank = world.data(moneyOutsideAccounts)
  if (
    refunded > entry.amount ||
    !moveMoney(world, refunded, [accountOf(world, payment.payee), 'frozenAmount'], [bank, 'cards'])
  )
    return false
  const splitAmount = refunded === entry.amount ? entry.splitAmount! : refunded
  payment.refund = { amount: refunded, splitAmount, createTime: world.now() }
  entry.status = '60'
  world.after(5_000, () => {
    entry.status = '70'
    payment.refund!.createTime = world.now()
    if (entry.paymentWay === '00') moveMoney(world, refunded, [bank, 'cards'], [accountOf(world, payer), 'balance'])
  })
  return true
}

/**
 * Pays a penalty for an order from the seller's deposit to the buyer's balance. If the deposit is too small, returns false, and the
 * statements of both companies show a failed payment.
 */
export function forfeitDeposit(world: World, { id_order, payer, payee, amount }: Omit<Purchase, 'serv_fee'>): boolean {
  const done = moveMoney(world, amount, [accountOf(world, payee), 'deposit'], [accountOf(world, payer), 'balance'])
  const entry: Movement = {
    ...entryOf(world, { id_order, payer, payee, amount, serv_fee: 0 }),
    type: 4,
    status: done ? '30' : '40',
    remark: '保证金扣款',
    orderNo: `dct${id_order}`,
    ...(done ? {} : { failedMsg: '保证金余额不足' }),
  }
  // `payer` and `payee` are swapped here, because the seller pays the penalty.
  world.data(payments).unshift({ payer: payee, payee: payer, entry })
  return done
}
