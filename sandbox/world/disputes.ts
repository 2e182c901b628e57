import type { Dispute } from '../../src/trade/order/record'
import type { Side } from '../../src/trade/order/state'
import { changeState, finishReturn, notifySides, penalizeSeller } from './order_transitions'
import type { Trade } from './orders'
import { payOutSeller, refundOrder } from './payments'
import { photosOf } from './photos'
import type { World } from './world'

/** Who finds for whom next: once the buyer, once the seller. */
const bench = () => ({ next: 'buyer' as Side })

/** How an order goes on once nothing is held against it any more, by the dispute's type. */
type GoesOn = Record<Dispute['type'], (world: World, trade: Trade) => void>
const WITHDRAWN: GoesOn = {
  1: (world, trade) => changeState(world, trade, 'received'),
  2: (world, trade) => changeState(world, trade, 'returnAgreed'),
  3: finishReturn,
}
/** Who complained without reason has neither received nor taken back anything: his order stands where it stood. */
const DISMISSED: GoesOn = {
  1: (world, trade) => {
    trade.order.flag_dispute = 0 // its time runs again
    changeState(world, trade, 'shipped')
  },
  2: WITHDRAWN[2],
  3: (world, trade) => changeState(world, trade, 'returnSent'),
}

/** One side has something against the other, and the platform looks into it. */
export function complain(world: World, trade: Trade, type: Dispute['type'], detail: string): void {
  trade.disputes.push({ type, detail, result: '', state: 1 })
  trade.order.flag_dispute = 1
  changeState(world, trade, type === 1 ? 'disputedByBuyer' : 'disputedBySeller')
  examine(world, trade)
}

/** Ends the latest dispute with these words, of which both sides hear, and lets the order go on. */
function end(world: World, trade: Trade, result: string, title: string, goesOn: GoesOn): void {
  const dispute = trade.disputes.at(-1)!
  dispute.result = result
  notifySides(world, trade, 'both', title)
  goesOn[dispute.type](world, trade)
}

export const withdraw = (world: World, trade: Trade, result: string) =>
  end(world, trade, result, '争议已撤销', WITHDRAWN)

/**
 * The platform looks into a dispute. Whoever complained without reason sees his order go on; with reason, it goes to
 * arbitration. Nothing happens when the order has moved meanwhile.
 */
export function examine(world: World, trade: Trade, ms = 20_000): void {
  whileHere(world, trade, ms, () => {
    const dispute = trade.disputes.at(-1)!
    if (dispute.result) return // withdrawn, while the money of a transfer is still on its way back
    const by: Side = dispute.type === 1 ? 'buyer' : 'seller'
    if (turn(world) !== by)
      return end(world, trade, '经核实，争议理由不成立，订单继续进行。', '争议不成立，订单继续进行', DISMISSED)
    dispute.result = '双方协商未果，转入仲裁。'
    changeState(world, trade, 'arbitrating')
    arbitrate(world, trade, by)
  })
}

/** The ruling, and the money that follows it. */
export function arbitrate(world: World, trade: Trade, winner: Side, ms = 20_000): void {
  whileHere(world, trade, ms, () => {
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

function turn(world: World): Side {
  const judges = world.data(bench)
  const now = judges.next
  judges.next = now === 'buyer' ? 'seller' : 'buyer'
  return now
}

function whileHere(world: World, trade: Trade, ms: number, run: () => void): void {
  const here = trade.log.at(-1)
  world.after(ms, () => trade.log.at(-1) === here && run())
}
