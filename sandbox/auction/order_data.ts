import { leadingBid } from '../../src/auction/bidding/bids'
import type { AuctionOrder } from '../../src/auction/order/record'
import type { ConsultingFee } from '../../src/trade/payment/api'
import { DAY, HOUR } from '../world/orders'
import { parseTable } from '../world/sellers'
import type { World } from '../world/world'
import { addLot, bidderNumberOf, type KeptLot, lotOf, lots, MINUTE, RIVALS } from './lots'

export interface KeptOrder extends AuctionOrder {
  id_order: number
  lot: KeptLot
  fee?: ConsultingFee
}

/**
 * How long an order can stay in a state, in ms, keyed by the state. After this time, disputes (states 5 and 6) are
 * decided.
 */
const TIME_LIMITS: Record<number, number | undefined> = { 1: 3 * DAY, 2: 7 * DAY, 3: 5 * DAY, 5: 3 * DAY, 6: 3 * DAY }
export const deadlineOf = (state: number, since: number): number => since + (TIME_LIMITS[state] ?? 0)

/**
 * Order states in which the buyer loses his deposit: he lost a dispute (7), gave up the lot (10) or missed a deadline
 * (13, 14).
 */
export const FORFEITS = [7, 10, 13, 14]

/**
 * Sample lots that the test user "seller" has sold to "buyer", at least one for almost every order state. Columns:
 * name, order state, starting price and increment (in 1/1,000), 1 if prices are per piece, quantity, unit, currency,
 * hours in this state, text of the dispute.
 */
const SOLD = parseTable(`
STM32F407VGT6 停产项目余料，原装未拆封整盘   | 1  | 21500    | 500    | 1 | 2400  | 个 | 0 | 0.2
TPS65217 电源管理芯片，美元结算              | 1  | 1850     | 50     | 1 | 6000  | 个 | 2 | 60
贴片机 NPM-D3 一台，含飞达 60 支             | 2  | 318000000| 2000000| 0 | 1     | 台 | 0 | 20
BSS84 MOS 管整盘，项目取消                   | 2  | 120      | 5      | 1 | 48000 | 个 | 0 | 130
电源负载 IT8512 共 8 台                      | 3  | 2150000  | 50000  | 1 | 8     | 台 | 0 | 9
频谱仪 N9320B，研发部换代闲置                | 4  | 26800000 | 200000 | 0 | 1     | 台 | 0 | 300
W25Q128JVSIQ 备料尾单                        | 5  | 4350     | 50     | 1 | 9000  | 个 | 0 | 30 | 现场清点只有 8,200 个，比成交数量少 800 个，卖家不同意按实数结算。
回流焊 R8 八温区                             | 6  | 42000000 | 500000 | 0 | 1     | 台 | 0 | 26 | 买家已提货，但货款只到账 30,000 元，余款联系不上。
LAN8720A 网口芯片，卷带                      | 7  | 2900     | 50     | 1 | 5000  | 个 | 0 | 420
0603 贴片电容 48 盘                          | 8  | 1680000  | 20000  | 0 | 48    | 盘 | 0 | 510
GD25Q64 存储芯片尾货                         | 10 | 1450     | 50     | 1 | 12000 | 个 | 0 | 560
静电工作台 6 套                              | 12 | 3200000  | 100000 | 0 | 6     | 套 | 0 | 640
PCF8563T 时钟芯片                            | 13 | 980      | 20     | 1 | 8000  | 个 | 0 | 700
恒温恒湿箱 HL-80                             | 14 | 8600000  | 200000 | 0 | 1     | 台 | 0 | 790
`)

/** Creates the orders of all sample lots that were sold, including those in `SOLD`. The orders are keyed by id. */
export function auctionOrders(world: World): Map<number, KeptOrder> {
  const all = new Map<number, KeptOrder>()
  for (const lot of world.data(lots).values()) {
    if (!lot.id_order) continue
    const order = newOrder(world, lot, lot.id_order % 7 ? 4 : 10, lot.ltm_auction_end)
    all.set(order.id_order, order)
  }
  const [seller, buyer] = ['seller', 'buyer'].map((as) => world.person(as).company!.company_id) as [number, number]
  for (const [n, [name, ...cells]] of SOLD.entries()) {
    // The lot shares the pictures and documents of another sample lot.
    const { pictures, samples, papers } = lotOf(world, 70_001 + n)!
    const figures = cells.map(Number) as [number, number, number, number, number, number, number, number]
    const [state, money_start, money_step, is_unit_price, amount_goods, , money_unit, hours] = figures
    const since = world.now() - hours * HOUR
    const ended = state === 1 ? since : since - 4 * DAY
    const lot = addLot(world, seller, name!)
    Object.assign(lot, {
      state_goods: 8,
      catelog_goods: 'C102',
      id_division: 440300,
      type_delivery: 8,
      day_duration_deal: 3,
      ltm_create: ended - 9 * DAY,
      ltm_auction_start: ended - HOUR,
      ltm_auction_end: ended,
      dura_auction: 60,
      money_start,
      money_step,
      is_unit_price,
      amount_goods,
      amount_quantifier: cells[5],
      money_unit,
      money_deposit: 2_000_000,
      pictures,
      samples,
      papers,
      interested: 120 + (amount_goods % 90),
    })
    lot.numbers.set(buyer, bidderNumberOf(buyer))
    lot.bids = [buyer, RIVALS[0]!, buyer, RIVALS[1]!, RIVALS[0]!].map((company, at) => ({
      ordinal_bid: 5 - at,
      id_auction: bidderNumberOf(company),
      is_accept: 1,
      price_bid: money_start + (4 - at) * money_step,
      ltm_bid: ended - (at * 7 + 1) * MINUTE,
    }))
    const order = newOrder(world, lot, state, ended)
    Object.assign(order, { comment_flow: cells[8] ?? '', ltm_expired_at: deadlineOf(state, since) })
    all.set(order.id_order, order)
  }
  return all
}

/** Creates the order of a sold lot. The buyer is the company with the leading bid. */
export function newOrder(world: World, lot: KeptLot, state_flow: number, ltm_state_create: number): KeptOrder {
  const { id_auction, price_bid } = leadingBid(lot.bids)!
  const [id_company_buyer] = [...lot.numbers].find(([, number]) => number === id_auction)!
  const amount = lot.amount_goods
  return {
    id_order: (lot.id_order ??= world.newId()),
    lot,
    id_goods_revision: lot.id_goods_revision,
    id_company_sales: lot.id_company,
    id_company_buyer,
    state_flow,
    comment_flow: '',
    price_unit: price_bid,
    money_order: lot.is_unit_price ? price_bid * amount : price_bid,
    amount,
    money_unit: lot.money_unit,
    ltm_state_create,
    ltm_expired_at: deadlineOf(state_flow, ltm_state_create),
  }
}

/** Company names of the two simulated bidders, keyed by company id. These companies have no users. */
export const rivalNames: Record<number, string> = {
  9_001: '东莞市恒启电子材料有限公司',
  9_002: '苏州云麓工业设备有限公司',
}
