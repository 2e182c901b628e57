import type { Dispute } from '../../src/trade/order/record'
import type { Side } from '../../src/trade/order/state'
import { changeState, finishReturn, notifySides, penalizeSeller } from './order_transitions'
import type { Trade } from './orders'
import { payOutSeller, refundOrder } from './payments'
import { photosOf } from './photos'
import type { World } from './world'

/** The side that the platform supports in the next dispute. It alternates, so that testers see both results. */
const nextDecision = () => ({ next: 'buyer' as Side })

/**
 * Functions that continue an order after a dispute, keyed by the dispute's type. 1: the buyer complained about the goods. 2: the
 * seller rejected a return. 3: the seller complained about the returned goods.
 */
type Continuation = Record<Dispute['type'], (world: World, trade: Trade) => void>
const WITHDRAWN: Continuation = {
  1: (world, trade) => changeState(world, trade, 'received'),
  2: (world, trade) => changeState(world, trade, 'returnAgreed'),
  3: finishReturn,
}
/** Continues orders after the platform has dismissed a dispute. They wait for the goods again, which may still be on their way. */
const DISMISSED: Continuation = {
  1: (world, trade) => {
    trade.order.flag_dispute = 0 // the app hides the receipt deadline while this flag is set
    changeState(world, trade, 'shipped')
  },
  2: WITHDRAWN[2],
  3: (world, trade) => changeState(world, trade, 'returnSent'),
}

/** Opens a dispute about an order. The platform then examines the dispute. */
export function complain(world: World, trade: Trade, type: Dispute['type'], detail: string): void {
  trade.disputes.push({ type, detail, result: '', state: 1 })
  trade.order.flag_dispute = 1
  changeState(world, trade, type === 1 ? 'disputedByBuyer' : 'disputedBySeller')
  examine(world, trade)
}

/** Ends the latest dispute with a result, sends both sides a message, and lets the order continue. */
function endDispute(world: World, trade: Trade, result: string, title: string, continuation: Continuation): void {
  const dispute = trade.disputes.at(-1)!
  dispute.result = result
  notifySides(world, trade, 'both', title)
  continuation[dispute.type](world, trade)
}

export const withdraw = (world: World, trade: Trade, result: string) =>
  endDispute(world, trade, result, '争议已撤销', WITHDRAWN)

/**
 * Lets the platform examine an order's latest dispute after `ms` milliseconds: it either dismisses the dispute, or starts an
 * arbitration. Nothing happens if the order's state has changed in the meantime.
 */
export function examine(world: World, trade: Trade, ms = 20_000): void {
  runIfStateUnchanged(world, trade, ms, () => {
    const dispute = trade.disputes.at(-1)!
    // The dispute was withdrawn. The order's state doesn't show that yet, because a bank transfer is still being refunded.
    if (dispute.result) return
    const complainant: Side = dispute.type === 1 ? 'buyer' : 'seller'
    if (decide(world) !== complainant)
      return endDispute(world, trade, '经核实，争议理由不成立，订单继续进行。', '争议不成立，订单继续进行', DISMISSED)
    dispute.result = '双方协商未果，转入仲裁。'
    changeState(world, trade, 'arbitrating')
    arbitrate(world, trade, complainant)
  })
}

/** Decides an arbitration in favour of `winner` after `ms` milliseconds, and moves the order's money accordingly. */
export function arbitrate(world: World, trade: Trade, winner: Side, ms = 20_000): void {
  runIfStateUnchanged(world, trade, ms, () => {
    if (winner === 'buyer') {
      penalizeSeller(world, trade, 3)
      refundOrder(world, trade.order.id_order)
    } else payOutSeller(world, trade.order.id_order)
    trade.ruling = { ...RULINGS[winner], has_forfeit: trade.order.forfeit ? 1 : 0 }
    trade.pictures.push(...photosOf(world, trade, [6], ['label'], winner === 'buyer'))
    changeState(world, trade, 'arbitrated')
  })
}

export const RULINGS = {
  buyer: { result: '经第三方检测，货物批号与订单不符，支持买家退货退款。', has_forfeit: 1, refund_to: 1 },
  seller: { result: '经第三方检测，货物与订单相符，支持卖家。', has_forfeit: 0, refund_to: 2 },
}

/** Returns the side that the platform supports in a dispute, and selects the other side for the next dispute. */
function decide(world: World): Side {
  const decision = world.data(nextDecision)
  const supported = decision.next
  decision.next = supported === 'buyer' ? 'seller' : 'buyer'
  return supported
}

function runIfStateUnchanged(world: World, trade: Trade, ms: number, run: () => void): void {
  const entry = trade.log.at(-1)
  world.after(ms, () => trade.log.at(-1) === entry && run())
}
