import type { Bid, Lot, Terms } from '../../src/auction/lot/record'
import { HOUR } from '../world/orders'
import { rowsOf } from '../world/sellers'
import type { World } from '../world/world'

export const MINUTE = 60_000
/** In the last minutes a bid puts the end off; deposits stop a day before the start, and are found within half an hour. */
export const LATE = 5
export const STOP = 1_440
export const FOUND = 30

export interface KeptLot extends Lot, Terms {
  id_goods_revision: number
  /** The newest first. */
  bids: Bid[]
  /** Under which number a company bids: it has one once its deposit is registered. */
  numbers: Map<number, string>
  /** Up to which price the bidders whom nobody plays go. */
  limit: number
  interested: number
  id_order?: number
}

/** Two who bid for everything. */
export const RIVALS = [9_001, 9_002]
const BUYER = 2101

/**
 * One lot of each kind. Minutes from now until the start, and how long bidding lasts; floor, step and deposit in
 * thousandths; 1 for a price per piece; how many; currency; way of delivery; place; category.
 */
const LOTS = rowsOf(`
STM32F103C8T6 停产项目余料，原装未拆封整盘    | 2115 | 6  | -40   | 60  | 3200      | 50      | 5760000  | 1 | 18000 | 个 | 1 | 8 | 320500 | 2
GD32F303 备料尾单，真空包装                  | 2128 | 7  | 3140  | 60  | 4500      | 100     | 3000000  | 1 | 6000  | 个 | 1 | 8 | 340100 | 2
0402 贴片电容整仓余料，共 312 盘             | 2125 | 7  | 35    | 90  | 18600000  | 200000  | 2000000  | 0 | 312   | 盘 | 1 | 1 | 441900 | 4
VL53L0X 测距模组库存                         | 2116 | 6  | -30   | 150 | 6800      | 200     | 1500000  | 1 | 2400  | 个 | 1 | 8 | 330100 | 2
示波器 DS1104Z，研发部换代闲置               | 2119 | 6  | -15   | 200 | 1200000   | 50000   | 600000   | 1 | 6     | 台 | 1 | 1 | 510100 | 11
AMS1117-3.3 整盘，项目取消                   | 2131 | 8  | -4000 | 60  | 180       | 10      | 900000   | 1 | 50000 | 个 | 1 | 8 | 440300 | 2
贴片机 YS12 一台，含飞达 46 支               | 2133 | 8  | -9000 | 120 | 86000000  | 1000000 | 10000000 | 0 | 1     | 台 | 1 | 1 | 440600 | 7
LM2596S-ADJ 余料，批次 2319                  | 2102 | 8  | -6000 | 60  | 1250      | 50      | 1200000  | 1 | 9600  | 个 | 1 | 8 | 440300 | 2
排针排母混装尾货，按箱计                     | 2102 | 10 | -7500 | 60  | 3600000   | 100000  | 500000   | 0 | 24    | 箱 | 1 | 1 | 440300 | 5
ESP32-WROOM-32 样品余量                      | 2102 | 1  | 9000  | 60  | 9800      | 100     | 800000   | 1 | 800   | 个 | 1 | 8 | 440300 | 2
W25Q64JVSSIQ 备料                            | 2102 | 2  | 9000  | 60  | 2100      | 50      | 700000   | 1 | 12000 | 个 | 1 | 8 | 440300 | 2
TPS54331DR 余料                              | 2102 | 3  | 9000  | 60  | 1900      | 50      | 700000   | 1 | 5000  | 个 | 1 | 8 | 440300 | 2
无标签芯片一批                               | 2102 | -1 | 9000  | 60  | 500000    | 10000   | 300000   | 0 | 1     | 批 | 1 | 7 | 440300 | 2
恒温烙铁工作台 12 套                         | 2102 | -3 | 9000  | 60  | 4800000   | 100000  | 600000   | 0 | 12    | 套 | 1 | 1 | 440300 | 8
BSS138 MOS 管余料，工厂搬迁清仓              | 2102 | 6  | -20   | 240 | 95        | 5       | 400000   | 1 | 60000 | 个 | 1 | 8 | 440300 | 2
香港仓 MT41K256M16TW-107:P 内存颗粒原装整箱  | 2137 | 7  | 4500  | 60  | 312000000 | 5000000 | 20000000 | 0 | 9000  | 个 | 3 | 4 | 810000 | 2
`)

/** Many more that are over, so that the lists have pages. */
const FORMER = 'LM358DR TL431A NE555P 74HC595D ULN2003A MAX485 DS18B20 CH340G PC817C IRF540N SS34 1N4007'.split(' ')

function bidsOf(lot: KeptLot, how: 'many' | 'none' | 'refused', buyerWins: boolean, until: number): void {
  if (how === 'none') return
  if (how === 'refused') {
    const price_bid = lot.money_start + lot.money_step
    lot.bids = [{ ordinal_bid: 1, id_auction: numberOf(RIVALS[0]!), is_accept: 0, price_bid, ltm_bid: until }]
    return
  }
  const bidders = [RIVALS[0]!, RIVALS[1]!, lot.numbers.has(BUYER) ? BUYER : RIVALS[0]!]
  const last = buyerWins ? 11 : 9
  for (let n = 0; n <= last; n++) {
    const refused = n === 7
    lot.bids.unshift({
      ordinal_bid: n + 1,
      id_auction: numberOf(bidders[n % 3]!),
      is_accept: refused ? 0 : 1,
      price_bid: lot.money_start + (refused ? n - 1 : n) * lot.money_step,
      ltm_bid: until - (last - n) * 3 * MINUTE,
    })
  }
}

/** The same company has the same number for every lot here. */
export const numberOf = (company: number): string => String(1_000 + ((company * 7_919 + 4_206) % 9_000))

/** Everything that is, was and will be sold by auction, by its id. */
export function lots(world: World): Map<number, KeptLot> {
  const all = new Map<number, KeptLot>()
  const now = world.now()
  const add = (cells: string[], id: number) => {
    const [name_goods, , , , , , , , , , amount_quantifier] = cells as [string, ...string[]]
    const figures = cells.map(Number) as [number, ...number[]]
    const [, id_company, state_goods, start, dura_auction, money_start, money_step, money_deposit, is_unit_price] =
      figures
    const [amount_goods, , money_unit, type_delivery, id_division, category] = figures.slice(9)
    const ltm_auction_start = now + start! * MINUTE
    const lot: KeptLot = {
      id_goods_revision: id,
      name_goods,
      id_company: id_company!,
      id_division: id_division!,
      catelog_goods: `C${100 + category!}`,
      ltm_auction_start,
      ltm_auction_end: ltm_auction_start + dura_auction! * MINUTE,
      is_green: id % 4 ? 0 : 1,
      has_tax: id % 3 ? 1 : 0,
      day_duration_deal: 3,
      type_delivery: type_delivery!,
      state_goods: state_goods!,
      money_start: money_start!,
      money_step: money_step!,
      money_deposit: money_deposit!,
      is_unit_price: is_unit_price!,
      amount_goods: amount_goods!,
      amount_quantifier: amount_quantifier!,
      dura_auction: dura_auction!,
      delay_times: 0,
      money_unit: money_unit!,
      bids: [],
      numbers: new Map(RIVALS.map((rival) => [rival, numberOf(rival)])),
      limit: money_start! + 40 * money_step!,
      interested: (id * 37) % 1_300,
    }
    all.set(id, lot)
    return lot
  }

  for (const [n, cells] of LOTS.entries()) {
    const lot = add(cells, 70_001 + n)
    const bidsHere = lot.state_goods === 6 || lot.state_goods === 8
    if (bidsHere && lot.id_company !== 2102) lot.numbers.set(BUYER, numberOf(BUYER))
    const how = !bidsHere || n === 4 ? 'none' : n === 3 ? 'refused' : 'many'
    bidsOf(lot, how, n === 5, Math.min(now - MINUTE, lot.ltm_auction_end - MINUTE))
    if (lot.state_goods === 8) lot.id_order = 76_000 + n
  }
  for (let n = 0; n < 36; n++) {
    const name = `${FORMER[n % FORMER.length]} 余料第 ${n + 1} 批`
    const [state, floor] = [n % 5 ? '8' : '10', 200 + n * 35]
    const start = -(24 + n * 30) * 60
    const cells = `${name}|${2_111 + (n % 20)}|${state}|${start}|60|${floor}|10|${300 + n * 10}000|1|${(n + 1) * 500}|个|1|8|440300|2`
    const lot = add(cells.split('|'), 70_101 + n)
    if (n % 2) lot.numbers.set(BUYER, numberOf(BUYER))
    if (state === '8') {
      bidsOf(lot, 'many', n % 4 === 1, lot.ltm_auction_end - MINUTE)
      lot.id_order = 76_100 + n
    }
  }
  return all
}

export const lotOf = (world: World, id: unknown): KeptLot | undefined => world.part(lots).get(Number(id))

/** A new lot like the one that has just ended, so that there is always one to bid for. */
export function another(world: World, lot: KeptLot): KeptLot {
  const all = world.part(lots)
  const id = Math.max(71_000, ...all.keys()) + 1
  const ltm_auction_start = world.now()
  const fresh: KeptLot = {
    ...lot,
    ...{ id_goods_revision: id, ltm_auction_start, ltm_auction_end: ltm_auction_start + HOUR },
    ...{ state_goods: 6, delay_times: 0, bids: [], id_order: undefined, numbers: new Map(lot.numbers) },
  }
  all.set(id, fresh)
  return fresh
}
