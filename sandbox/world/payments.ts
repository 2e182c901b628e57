import type { Movement } from '../../src/wallet/statements/movement'
import { startTransaction, type Transaction } from './bank'
import { accountOf, moneyOutsideAccounts, moveMoney, purseOf } from './purses'
import type { World } from './world'

/** An order as it is paid. */
export interface Purchase {
  /** Digits only: statements tell by them whose side they show. */
  id_order: number | string
  /** `holderOf(buyer)`, and the seller's company. */
  payer: number
  payee: number
  /** In fen: what the buyer pays, and the platform's share of it. */
  amount: number
  serv_fee: number
}

/** Money from one purse to another: for an order, or out of a deposit. Both sides' statements show its entry. */
export interface Payment {
  payer: number
  payee: number
  entry: Movement
  refund?: { amount: number; splitAmount: number; createTime: number }
  released?: boolean
}

/** Newest first. */
export const payments = (): Payment[] => []

/** The last payment of an order. */
export const paymentOf = (world: World, id_order: number | string): Payment | undefined =>
  world.data(payments).find(({ entry }) => entry.type === 1 && entry.orderNo === String(id_order))

/**
 * Pays an order into the seller's `frozenAmount`: "00" from the buyer's balance, "10" from a card, once its code has
 * come to POST `/zjpay/pay/sms`. `paid` is called as soon as the money is there. A text says why nothing was started.
 */
export function payOrder(
  world: World,
  purchase: Purchase,
  { paymentWay, bindingTxSN }: { paymentWay: string; bindingTxSN?: string },
  paid: () => void,
): Transaction | string {
  const { payer, payee, amount } = purchase
  const purse = purseOf(world, payer)
  const before = paymentOf(world, purchase.id_order)?.entry
  if (before && !['21', '40', '50'].includes(String(before.status))) return '该订单正在付款或已付款，请勿重复支付'
  const card = purse.cards.find((known) => known.bindingTxSN === bindingTxSN && known.status === '30')
  const quick = paymentWay === '10'
  if (quick && !card) return '请选择已绑定的银行卡'
  if (!quick && (paymentWay !== '00' || !purse.account)) return '不支持该支付方式'
  if (!quick && purse.account!.balance < amount) return '账户余额不足'
  if (before?.status === '21') before.status = '50' // its code is good for nothing any more

  const entry = { ...entryOf(world, purchase), paymentWay, bindingTxSN: quick ? bindingTxSN : undefined }
  world.data(payments).unshift({ payer, payee, entry })
  const settle = () => {
    const seller = accountOf(world, payee)
    const done = quick
      ? moveMoney(world, amount, [world.data(moneyOutsideAccounts), 'cards'], [seller, 'frozenAmount'])
      : moveMoney(world, amount, [purse.account!, 'balance'], [seller, 'frozenAmount'])
    if (done) paid()
    return done ? '' : '账户余额不足'
  }
  return startTransaction(world, { entry, card: quick ? card : undefined, settle })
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

/** An order that had been paid before the sandbox began. Its buyer's purse is as it was left then. */
export function addPastPayment(world: World, purchase: Purchase, paymentWay: string, createTime: number): Payment {
  const { payer, payee, amount } = purchase
  const payment = { payer, payee, entry: { ...entryOf(world, purchase), paymentWay, createTime, status: '30' } }
  moveMoney(world, amount, [world.data(moneyOutsideAccounts), 'cards'], [accountOf(world, payee), 'frozenAmount'])
  const all = world.data(payments)
  const place = all.findIndex(({ entry }) => entry.createTime <= createTime)
  all.splice(place < 0 ? all.length : place, 0, payment)
  return payment
}

/** Lets the seller have what he has earned, less the platform's share. False when there was nothing to release. */
export function payOutSeller(world: World, id_order: number | string): boolean {
  const payment = paymentOf(world, id_order)
  if (!payment || payment.released || !isPaid(payment.entry)) return false
  payment.released = true
  const { amount, splitAmount = amount } = payment.entry
  const left = amount - (payment.refund?.amount ?? 0)
  const fee = Math.min(left, amount - splitAmount)
  const seller = accountOf(world, payment.payee)
  moveMoney(world, fee, [seller, 'frozenAmount'], [world.data(moneyOutsideAccounts), 'platform'])
  return moveMoney(world, left - fee, [seller, 'frozenAmount'], [seller, 'balance'])
}

const isPaid = ({ status }: Movement) => ['30', '60', '70'].includes(String(status))

/**
 * Gives the buyer his money back the way it came, or a part of it, once for each order. The statements say "60" for some
 * seconds, then "70". False when there was nothing to give back.
 */
export function refundOrder(world: World, id_order: number | string, amount?: number): boolean {
  const payment = paymentOf(world, id_order)
  if (!payment || payment.released || payment.entry.status !== '30') return false
  const { entry, payer } = payment
  const back = amount ?? entry.amount
  const bank = world.data(moneyOutsideAccounts)
  if (
    back > entry.amount ||
    !moveMoney(world, back, [accountOf(world, payment.payee), 'frozenAmount'], [bank, 'cards'])
  )
    return false
  const share = back === entry.amount ? entry.splitAmount! : back
  payment.refund = { amount: back, splitAmount: share, createTime: world.now() }
  entry.status = '60'
  world.after(5_000, () => {
    entry.status = '70'
    payment.refund!.createTime = world.now()
    if (entry.paymentWay === '00') moveMoney(world, back, [bank, 'cards'], [accountOf(world, payer), 'balance'])
  })
  return true
}

/**
 * Takes from a seller's deposit what he owes for a broken order, into the buyer's balance. False when the deposit doesn't
 * cover it: both statements say so.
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
  // The seller pays here.
  world.data(payments).unshift({ payer: payee, payee: payer, entry })
  return done
}
