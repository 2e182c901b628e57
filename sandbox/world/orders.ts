import type { Dispute, InvoiceDetails, Order, OrderPicture, Ruling, StateLog } from '../../src/trade/order/record'
import { checkState, makeStateCheck, type Side } from '../../src/trade/order/state'
import { piecesPerUnit } from '../../src/trade/quotation/price_tiers'
import type { Bargain } from '../../src/trade/quotation/record'
import { enquiries, type KeptQuotation } from './enquiries'
import { holderOf } from './purses'
import type { Person, World } from './world'

/** An order as the servers store it: the record that the app gets, and further data. `order_transitions.ts` changes its state. */
export interface Trade {
  order: Order
  /** All states that the order has had. The current one is last. */
  log: StateLog[]
  pictures: OrderPicture[]
  bargain?: Bargain
  tax?: InvoiceDetails
  /** All disputes about the order, the latest last. */
  disputes: Dispute[]
  ruling?: Ruling
  /** Whether the order has news that the seller hasn't seen yet. */
  unread: boolean
  /** Sides that have deleted the order from their list. */
  deleted: Side[]
  /** Where the goods are: "free" in the seller's stock, "held" there for this order, or "gone" (shipped). */
  goods: 'free' | 'held' | 'gone'
}

/** All orders, the newest first. Get them with `world.data(trades)`. */
export const trades = (): Trade[] => []

export const tradeOf = (world: World, id_order: unknown): Trade | undefined =>
  world.data(trades).find(({ order }) => order.id_order === String(id_order))

/** Returns whether a user is the buyer or the seller of an order; undefined if he is neither. */
export function sideOf({ order }: Trade, person: Person): Side | undefined {
  const holder = holderOf(person)
  if (holder === order.id_buyer) return 'buyer'
  return holder === order.id_saler ? 'seller' : undefined
}

/**
 * Returns whether a trade is still running; an arbitration doesn't count. During a running trade, neither side can close its
 * account, and the seller can't withdraw his deposit.
 */
export const isOpen = ({ order }: Trade): boolean =>
  checkState(order.state_order) && !makeStateCheck('finished', 'done', 'returned')(order)

/** Returns the quantity that paid orders have taken from a quotation, in the quotation's unit. Returned goods don't count. */
export const heldQuantityOf = (world: World, id_quotation: number): number =>
  world
    .data(trades)
    .filter(({ order }) => order.details[0]!.id_quotation === id_quotation && checkState(order.state_order))
    .filter(({ order }) => !makeStateCheck('unpaid', 'proposed', 'agreed', 'returned')(order))
    .reduce((sum, { order }) => sum + order.details[0]!.quantity, 0)

export const HOUR = 3_600_000
export const DAY = 24 * HOUR
const PAYMENT_PERIOD = 48 * HOUR

export interface NewTrade {
  /** Id of the buyer's company, or his user id if he has none. */
  buyer: number
  quotation: KeptQuotation
  /** Quantity in the quotation's unit: pieces, or thousands of pieces. */
  quantity: number
  /** Price of one unit, in 1/10,000 yuan. */
  price: number
  addr: string
  id_division: string
}

/** Adds an order that has no state yet. The caller then sets the first state, usually with `changeState`. */
export function addTrade(world: World, newTrade: NewTrade, at = world.now()): Trade {
  const { buyer, quotation, quantity, price, addr, id_division } = newTrade
  const lines = world.data(enquiries).enquiries.flatMap(({ details }) => details)
  const wanted = Number(lines.find(({ id }) => id === quotation.id_enquiry_detail)?.count)
  const pieces = (heldQuantityOf(world, quotation.id) + quantity) * piecesPerUnit(quotation.qty_unit)
  const order: Order = {
    id_order: newOrderNumber(world, at),
    id_saler: quotation.id_company,
    id_company_saler: quotation.id_company,
    id_buyer: buyer,
    state_order: 0,
    state_main: 0,
    bargain: 0,
    type_pay: 0,
    state_payment: 0,
    money_order: 0,
    money_verify: 0,
    serv_fee: 0,
    forfeit: 0,
    ltm_create: at,
    ltm_pay_end: at + PAYMENT_PERIOD,
    ltm_receive: at + Number(quotation.day_delivery) * DAY,
    delay_days: 0,
    flag_dispute: 0,
    flag_aboveq: pieces > wanted ? 1 : 0,
    flag_freepost: 0,
    addr,
    id_division,
    reason_return: '',
    details: [
      {
        id: world.newId(),
        id_goods: quotation.id_goods,
        id_quotation: quotation.id,
        quantity,
        price,
        has_tax: Number(quotation.has_tax),
        id_addr: quotation.id_division,
      },
    ],
  }
  const trade: Trade = { order, log: [], pictures: [], disputes: [], unread: false, deleted: [], goods: 'free' }
  const others = world.data(trades)
  const place = others.findIndex((other) => other.order.ltm_create <= at)
  others.splice(place < 0 ? others.length : place, 0, trade)
  return trade
}

/** Returns a new order number: the creation time to the second, and two digits that make the number unique. */
function newOrderNumber(world: World, at: number): string {
  const second = new Date(at + 8 * HOUR).toISOString().replace(/\D/g, '').slice(0, 14)
  const taken = world.data(trades).filter(({ order }) => order.id_order.startsWith(second)).length
  return second + String(taken + 16)
}
