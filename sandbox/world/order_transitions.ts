import type { Order } from '../../src/trade/order/record'
import {
  isCancelledByBuyer,
  isCancelling,
  isDisputed,
  isReturned,
  isRuled,
  isShipped,
  isUnpaid,
  makeStateCheck,
  mayPay,
  type Side,
  stateCode,
  type StateName,
  stateNameOf,
} from '../../src/trade/order/state'
import { piecesPerUnit, wholePackageTier } from '../../src/trade/quotation/price_tiers'
import type { Bargain } from '../../src/trade/quotation/record'
import { isGold } from '../../src/trade/store/state'
import { enquiries, type KeptQuotation } from './enquiries'
import { market } from './market'
import { notify } from './notices'
import { addTrade, DAY, HOUR, type Trade } from './orders'
import { forfeitDeposit, paymentOf, payOutSeller, type Purchase, refundOrder } from './payments'
import { holderOf, LEAST_DEPOSIT, payIn, purseOf } from './purses'
import type { Person, World } from './world'

/** Time limits for the steps of a trade, in ms. The app loads them from `/icorder/task/times`. */
export const STEP_TIME_LIMITS = {
  LTM_RCV_END: 3 * DAY,
  LTM_AGREE_RETURN: 3 * DAY,
  LTM_RETURN_SEND: 5 * DAY,
  LTM_RECV_RETURN: 10 * DAY,
}

type Timeout = [at: number, state: StateName]

/** Deadlines of the order states. Each function returns the deadline and the next state. `since`: when the current state began. */
const TIMEOUTS: Partial<Record<StateName, (order: Order, since: number) => Timeout | undefined>> = {
  unpaid: ({ ltm_pay_end }) => [ltm_pay_end, 'lapsed'],
  agreed: ({ ltm_pay_end }) => [ltm_pay_end, 'lapsed'],
  // Bank transfers (`type_pay` 1) take hours, because the platform's staff match them with orders by hand.
  matching: ({ type_pay }, since) => [since + (type_pay === 1 ? 8 * HOUR : 2_000), 'paid'],
  paid: ({ ltm_receive }) => [ltm_receive, 'late'],
  cancelling: ({ ltm_receive }) => [ltm_receive, 'late'],
  shipped: ({ ltm_receive, delay_days }) => [ltm_receive + delay_days * DAY + STEP_TIME_LIMITS.LTM_RCV_END, 'received'],
  // An order that was paid by bank transfer has no deadline here: it waits until the seller requests his money.
  received: ({ type_pay }, since) => (type_pay === 1 ? undefined : [since + 4_000, 'finished']),
  returnAsked: (_, since) => [since + STEP_TIME_LIMITS.LTM_AGREE_RETURN, 'returnAgreed'],
  returnAgreed: (_, since) => [since + STEP_TIME_LIMITS.LTM_RETURN_SEND, 'received'],
  returnSent: (_, since) => [since + STEP_TIME_LIMITS.LTM_RECV_RETURN, 'returned'],
}

/** Messages that are sent when an order enters a state: the receiver, the title, and the `type_msg` if it isn't 40. */
const STATE_MESSAGES: Partial<Record<StateName, [to: Side | 'both', title: string, type_msg?: number]>> = {
  proposed: ['seller', '买家发起议价', 85],
  agreed: ['buyer', '卖家已确认议价单', 86],
  paid: ['seller', '买家已付款，请发货'],
  cancelling: ['seller', '买家申请取消订单'],
  shipped: ['buyer', '卖家已发货'],
  received: ['seller', '已收货，银行正在处理货款'],
  finished: ['seller', '货款已到账'],
  late: ['both', '卖家逾期未发货'],
  lapsed: ['buyer', '订单逾期未支付'],
  cancelledByBuyer: ['seller', '买家取消订单'],
  cancelledBySeller: ['buyer', '卖家取消订单'],
  returnAsked: ['seller', '买家申请退货'],
  returnAgreed: ['buyer', '退货已同意，请寄回货物'],
  returnSent: ['seller', '买家已寄回货物'],
  returned: ['buyer', '退货结束，货款已退回'],
  disputedByBuyer: ['seller', '买家发起争议'],
  disputedBySeller: ['buyer', '卖家发起争议'],
  arbitrating: ['both', '争议已转入仲裁'],
  arbitrated: ['both', '仲裁已结束'],
}

/**
 * Actions that the sandbox takes on behalf of an inactive buyer or seller, keyed by order state. The route modules add them, for
 * example `world.data(automaticActions).set('shipped', ['buyer', receive])` to confirm the receipt for the buyer.
 */
export const automaticActions = () =>
  new Map<StateName | undefined, [side: Side, act: (world: World, trade: Trade) => unknown]>()

/** Returns whether an order's state requires a refund. `arbitrated` is missing, because `arbitrate` moves the money itself. */
const isRefunded = makeStateCheck(
  'late',
  'cancelledByBuyer',
  'cancelledBySeller',
  'cancelledByPlatform',
  'terminated',
  'returned',
)

/** Changes an order's state, and with it stock, money, messages and time limits. The caller must check that the change is allowed. */
export function changeState(world: World, trade: Trade, state: StateName): void {
  const { order, log } = trade
  order.state_order = stateCode(state)
  log.push({ state_order: order.state_order, ltm_create: world.now() })
  settleStock(world, trade)
  if (state === 'late') penalizeSeller(world, trade, 3)
  if (state === 'finished') payOutSeller(world, order.id_order)
  if (isRefunded(order)) refundOrder(world, order.id_order)
  order.state_main = order.forfeit ? 1 : state === 'terminated' ? 2 : 0

  announceState(world, trade)
  scheduleAutomaticAction(world, trade)
  scheduleTimeout(world, trade)
}

const isLatest = ({ log }: Trade, entry: unknown) => log.at(-1) === entry

/**
 * Schedules the state change that is due when the deadline of the order's current state passes (see `TIMEOUTS`). The deadline is
 * calculated again at that time, because it may have been extended.
 */
export function scheduleTimeout(world: World, trade: Trade): void {
  const { order, log } = trade
  const entry = log.at(-1)!
  const timeout = () => TIMEOUTS[stateNameOf(order)!]?.(order, entry.ltm_create)
  const [at] = timeout() ?? []
  if (!at) return
  world.after(at - world.now(), () => {
    const [due, state] = (isLatest(trade, entry) && timeout()) || []
    if (!due) return
    if (due > world.now()) return scheduleTimeout(world, trade)
    // An order can't expire while the bank is processing its payment.
    if (state === 'lapsed' && isPaying(world, trade)) world.after(5_000, () => scheduleTimeout(world, trade))
    else if (state === 'returned') finishReturn(world, trade)
    else changeState(world, trade, state!)
  })
}

/**
 * Ends a return: the seller has his goods back, and the buyer gets his money. If the buyer had paid by bank transfer, the
 * platform's staff refund him by hand, and the order keeps its state for one more day.
 */
export function finishReturn(world: World, trade: Trade): void {
  const { order, log } = trade
  if (order.type_pay !== 1) return changeState(world, trade, 'returned')
  if (order.state_payment) return
  order.state_payment = 2
  const entry = log.at(-1)
  world.after(DAY, () => {
    if (!isLatest(trade, entry)) return
    order.state_payment = 3
    changeState(world, trade, 'returned')
  })
}

/** Schedules the action in `automaticActions` for the order's state. It runs if the user whose turn it is stays inactive. */
export function scheduleAutomaticAction(world: World, trade: Trade): void {
  const entry = trade.log.at(-1)
  const [side, act] = world.data(automaticActions).get(stateNameOf(trade.order)) ?? []
  if (!act) return
  const { id_buyer, id_saler } = trade.order
  const [holder, other] = side === 'buyer' ? [id_buyer, id_saler] : [id_saler, id_buyer]
  const open = () => isLatest(trade, entry)
  world.actWhenInactive(holder, other, 8_000, open, () => act(world, trade))
}

function announceState(world: World, trade: Trade): void {
  const { order, log } = trade
  // No message if a dismissed dispute has returned the order to its former state: both sides got one about the dismissal.
  if (isDisputed(log.at(-2)) && log.at(-3)?.state_order === order.state_order) return
  const [to = ''] = STATE_MESSAGES[stateNameOf(order)!] ?? []
  if (['seller', 'both'].includes(to) || isUnpaid(order)) trade.unread = true
  tellState(world, trade, order)
  if (isCancelledByBuyer(order) && isCancelling(log.at(-2))) notifySides(world, trade, 'buyer', '卖家已同意取消订单')
}

/** Sends the message in `STATE_MESSAGES` for the state `at`. `past`: creation time of an initial message, which isn't pushed. */
export function tellState(world: World, trade: Trade, at: Pick<Order, 'state_order'>, past?: number): void {
  const [to, title, type_msg] = STATE_MESSAGES[stateNameOf(at)!] ?? []
  if (to && title) notifySides(world, trade, to, title, { type_msg, past })
}

export function notifySides(
  world: World,
  { order }: Trade,
  to: Side | 'both',
  content_msg: string,
  { type_msg = 40, past }: { type_msg?: number; past?: number } = {},
): void {
  const { id_order, id_saler, id_buyer } = order
  const text = `订单 ${id_order} <b>${quotationOf(world, order)?.code ?? ''}</b>`
  const notice = { type_msg, id_ref: id_order, content_msg, text }
  if (to !== 'buyer') notify(world, id_saler, { ...notice, push: 'ORDER' }, past)
  if (to !== 'seller') notify(world, id_buyer, { ...notice, push: 'PURCHASE' }, past)
}

const quotationOf = (world: World, { details }: Order): KeptQuotation | undefined =>
  world.data(enquiries).quotations.find(({ id }) => id === details[0]!.id_quotation)

/** Updates the seller's stock after a change of an order: reserves its goods, removes them when shipped, or puts them back. */
export function settleStock(world: World, trade: Trade): void {
  const { order, log, ruling } = trade
  const { id_goods, quantity } = order.details[0]!
  const shipped = log.some(isShipped)
  const cameBack = isReturned(order) || (isRuled(order) && ruling?.refund_to === 1)
  const holds = makeStateCheck('unpaid', 'agreed', 'matching', 'paid', 'cancelling')(order)
  const [former, now] = [trade.goods, holds ? 'held' : shipped && !cameBack ? 'gone' : 'free'] as const
  trade.goods = now
  const goods = world.data(market).goods.find(({ id }) => id === id_goods)
  if (!goods || former === now) return
  const pieces = quantity * piecesPerUnit(quotationOf(world, order)?.qty_unit)
  goods.stock_withhold += (Number(now === 'held') - Number(former === 'held')) * pieces
  goods.stock -= (Number(now === 'gone') - Number(former === 'gone')) * pieces
}

// ---- Money ----

/** Returns the payment data of an order, for functions such as `payOrder`. */
export const purchaseOf = ({ order }: Trade): Purchase => ({
  id_order: order.id_order,
  payer: order.id_buyer,
  payee: order.id_saler,
  amount: order.money_order,
  serv_fee: order.serv_fee,
})

/** Marks an order as paid after a delay of `world.bankLead` ms. During the delay, only the bank knows of the payment. */
export function confirmPayment(world: World, trade: Trade): void {
  const days = Number(quotationOf(world, trade.order)?.day_delivery)
  const book = () => {
    Object.assign(trade.order, { type_pay: 2, ltm_receive: world.now() + days * DAY })
    changeState(world, trade, 'matching')
  }
  if (world.bankLead) world.after(world.bankLead, book)
  else book()
}

/** Returns whether the bank already has a payment for an unpaid order. Such an order can't be paid, changed or cancelled. */
export const isPaying = (world: World, { order }: Trade): boolean =>
  mayPay(order) && ['20', '30'].includes(String(paymentOf(world, order.id_order)?.entry.status))

/** Pays the buyer a penalty from the seller's deposit: `percent` % of the order's amount. Buyers without an e-account get none. */
export function penalizeSeller(world: World, trade: Trade, percent: number): void {
  const { amount, ...purchase } = purchaseOf(trade)
  if (!purseOf(world, purchase.payer).account) return
  const fen = Math.floor((amount * percent) / 100)
  if (!forfeitDeposit(world, { ...purchase, amount: fen })) return
  trade.order.forfeit = fen
  world.after(60_000, () => ensureBalance(world, purchase.payee, 'deposit', LEAST_DEPOSIT))
}

/**
 * Tops up an enterprise's balance or deposit to `needed` fen. Enterprises can do this only on the PC website, so the sandbox
 * does it for them. Only the company of the test user "shopkeeper" keeps a low deposit, to test how the app handles that.
 */
export function ensureBalance(world: World, holder: number, pocket: 'balance' | 'deposit', needed: number): void {
  const { account } = purseOf(world, holder)
  const missing = needed - (account?.[pocket] ?? 0)
  const keepsLowDeposit = world.people.some(({ as, company }) => as === 'shopkeeper' && company?.company_id === holder)
  if (account?.userType !== '12' || missing <= 0 || (keepsLowDeposit && pocket === 'deposit')) return
  payIn(world, holder, pocket, missing)
  const [name, nextStep] = pocket === 'deposit' ? ['保证金', '报价'] : ['账户余额', '付款']
  const text = `沙箱已替您在PC版充值 ¥${(missing / 100).toFixed(2)}，可以继续${nextStep}`
  notify(world, holder, { type_msg: 83, id_ref: holder, content_msg: `${name}已补足`, text, push: 'PURCHASE' })
}

/**
 * Sets an order's amount in fen (rounded down), its service fee, and whether the seller pays for shipping. Gold stores pay no
 * service fee.
 */
export function priceOrder(world: World, { order }: Trade): void {
  const line = order.details[0]!
  order.money_order = Math.floor((line.price * line.quantity) / 100)
  const paysNoFee = isGold(world.data(market).stores.get(order.id_saler))
  order.serv_fee = paysNoFee ? 0 : Math.floor(order.money_order / 100)
  order.flag_freepost = order.money_order >= Number(quotationOf(world, order)?.limit_freepost) * 100 ? 1 : 0
}

// ---- New orders ----

export interface NewOrder {
  buyer: Person
  quotation: KeptQuotation
  /** Quantity in the quotation's unit: pieces, or thousands of pieces. */
  quantity: number
  to: { uname: string; phone: string; address: string; id_division: string }
  /** The buyer's counter-offer, if he makes one. The order then begins in the state `proposed`. */
  bargain?: Bargain
}

/** Creates an order. Returns an error text if that fails. */
export function createOrder(world: World, { buyer, quotation, quantity, to, bargain }: NewOrder): Trade | string {
  const listing = world.data(market).goods.find(({ id }) => id === quotation.id_goods)
  const unit = bargain ? bargain.price : wholePackageTier(quotation, quantity)?.price
  if (quotation.id_company === holderOf(buyer)) return '不能购买自己的商品'
  if (quotation.flag_recall || quotation.ltm_expired < world.now()) return '该报价已失效'
  if (!Number.isSafeInteger(quantity) || quantity < 1) return '数量有误'
  if (!unit || !Number.isSafeInteger(unit) || unit < 1) return bargain ? '单价有误' : '该数量没有对应的报价'
  if (!listing || quantity * piecesPerUnit(quotation.qty_unit) > listing.stock - listing.stock_withhold)
    return '库存不足'
  if (Number(quotation.has_tax) && /^(71|81|82|99)/.test(to.id_division)) return '含税商品只能寄往中国大陆'

  const addr = [to.uname, to.phone, to.address].join(';')
  const trade = addTrade(world, {
    buyer: holderOf(buyer),
    quotation,
    quantity,
    price: unit,
    addr,
    id_division: to.id_division,
  })
  trade.bargain = bargain
  trade.order.bargain = bargain ? 1 : 0
  priceOrder(world, trade)
  changeState(world, trade, bargain ? 'proposed' : 'unpaid')
  return trade
}
