import type { Dispute, InvoiceDetails, Order, OrderPicture, Ruling, StateLog } from '../../src/trade/order/record'
import { checkState, isInState, type Side } from '../../src/trade/order/state'
import { piecesPerUnit } from '../../src/trade/quotation/price_tiers'
import type { Bargain } from '../../src/trade/quotation/record'
import { enquiries, type KeptQuotation } from './enquiries'
import { holderOf } from './purses'
import type { Person, World } from './world'

/** An order with what the servers keep beside it. How it moves from state to state stands in `order_transitions.ts`. */
export interface Trade {
  order: Order
  /** Every state that it came into, the present one last. */
  log: StateLog[]
  pictures: OrderPicture[]
  bargain?: Bargain
  tax?: InvoiceDetails
  /** The latest one last. */
  disputes: Dispute[]
  ruling?: Ruling
  /** The seller has not opened it since something happened. */
  unread: boolean
  /** Who has taken it off his list. */
  deleted: Side[]
  /** Where its goods are: free in the seller's stock, put aside there, or on their way and with the buyer. */
  goods: 'free' | 'held' | 'gone'
}

/** All orders, the newest first: `world.data(trades)`. */
export const trades = (): Trade[] => []

export const tradeOf = (world: World, id_order: unknown): Trade | undefined =>
  world.data(trades).find(({ order }) => order.id_order === String(id_order))

/** On which side somebody stands in an order; none: it is not his business. */
export function sideOf({ order }: Trade, person: Person): Side | undefined {
  const holder = holderOf(person)
  if (holder === order.id_buyer) return 'buyer'
  return holder === order.id_saler ? 'seller' : undefined
}

/** Whether the trade still goes on: who has one can neither close his account nor take back his deposit. */
export const isOpen = ({ order }: Trade): boolean =>
  checkState(order.state_order) && !isInState('finished', 'done', 'returned')(order)

/** What paid orders hold of a quotation, in its unit. What was sent back is free again. */
export const heldQuantityOf = (world: World, id_quotation: number): number =>
  world
    .data(trades)
    .filter(({ order }) => order.details[0]!.id_quotation === id_quotation && checkState(order.state_order))
    .filter(({ order }) => !isInState('unpaid', 'proposed', 'agreed', 'returned')(order))
    .reduce((sum, { order }) => sum + order.details[0]!.quantity, 0)

export const HOUR = 3_600_000
export const DAY = 24 * HOUR
const PAY_TIME = 48 * HOUR

export interface NewTrade {
  /** `holderOf(buyer)`. */
  buyer: number
  quotation: KeptQuotation
  /** In the quotation's unit, and the price of one in 1/10,000 yuan. */
  quantity: number
  price: number
  addr: string
  id_division: string
}

/** A new order, which is in no state yet: `move` puts it into its first one. */
export function addTrade(world: World, bought: NewTrade, at = world.now()): Trade {
  const { buyer, quotation, quantity, price, addr, id_division } = bought
  const lines = world.data(enquiries).enquiries.flatMap(({ details }) => details)
  const wanted = Number(lines.find(({ id }) => id === quotation.id_enquiry_detail)?.count)
  const all = (heldQuantityOf(world, quotation.id) + quantity) * piecesPerUnit(quotation.qty_unit)
  const order: Order = {
    id_order: numberOf(world, at),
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
    ltm_pay_end: at + PAY_TIME,
    ltm_receive: at + Number(quotation.day_delivery) * DAY,
    delay_days: 0,
    flag_dispute: 0,
    flag_aboveq: all > wanted ? 1 : 0,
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

/** The moment of its creation, and two digits that tell orders of the same second apart. */
function numberOf(world: World, at: number): string {
  const second = new Date(at + 8 * HOUR).toISOString().replace(/\D/g, '').slice(0, 14)
  const taken = world.data(trades).filter(({ order }) => order.id_order.startsWith(second)).length
  return second + String(taken + 16)
}
