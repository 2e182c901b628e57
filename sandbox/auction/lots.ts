import type { Context } from 'hono'
import type { AuctionTerms, Bid, Lot } from '../../src/auction/lot/record'
import { DAY, HOUR } from '../world/orders'
import { parseTable } from '../world/sellers'
import type { World } from '../world/world'

export const MINUTE = 60_000
/** A bid in the last 5 minutes of an auction extends the auction by 5 minutes. */
export const EXTENSION_MINUTES = 5
/** Companies can pay a deposit until a day before the auction starts. */
export const DEPOSIT_DEADLINE_MINUTES = 1_440
/** The platform matches a bank transfer to a deposit within half an hour. */
export const DEPOSIT_MATCHING_MINUTES = 30

export interface KeptLot extends Lot, AuctionTerms {
  id_goods_revision: number
  type_goods: 3
  ltm_create: number
  /** The platform's valuation of a draft. 0: not requested, 1: in progress, 2: finished. */
  flag_evaluate: 0 | 1 | 2
  /** 1: the seller has copied this unsold lot into a new draft, which he can do only once. */
  flag_edit: 0 | 1
  pictures: { index: number; url_pic: string }[]
  samples: { index_pic: number; url_pic: string; name_pic: string }[]
  papers: { name_file: string; md5_file: string; url_file: string }[]
  /** Result of the platform's valuation: an estimated price and an explanation. */
  valued?: { price: number; evaluate_desc: string }
  /** Reasons why the platform's review refused the lot. */
  reasons: { reason_meta: string; reason_detail: string }[]
  /**
   * Id of the latest review or valuation. If the seller withdraws his request, this id is deleted and the result
   * ignored.
   */
  asked?: number
  /** True for a sample lot that is always up for auction: when its auction ends, the auction of a copy starts. */
  again?: true
  /** All bids for the lot, newest first. */
  bids: Bid[]
  /** Bidder numbers, keyed by company id. A company gets its number when its deposit is registered. */
  numbers: Map<number, string>
  /** Highest price that the simulated bidders offer for the lot. */
  limit: number
  interested: number
  id_order?: number
}

/** Company ids of two simulated bidders, who take part in every auction. */
export const RIVALS = [9_001, 9_002]
const BUYER = 2101

/**
 * Sample lots. Columns: name, company id of the seller, state (`state_goods`), minutes until the auction (negative:
 * since its start), duration in minutes, starting price, increment and deposit (all in 1/1,000), 1 if prices are per
 * piece, quantity, unit, currency, delivery method, region, category, state of the valuation (`flag_evaluate`).
 */
const LOTS = parseTable(`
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
MCP2515 CAN 控制器余料，卷带                 | 2102 | 7  | 4600  | 120 | 2600      | 50      | 900000   | 1 | 7200  | 个 | 1 | 8 | 440300 | 2
0805 贴片电阻整仓，共 860 盘                 | 2102 | 1  | 9000  | 60  | 9800000   | 98000   | 980000   | 0 | 860   | 盘 | 1 | 1 | 440300 | 4 | 1
AD7606BSTZ 研发备料，未拆封                  | 2102 | 1  | 9000  | 60  | 42000     | 420     | 2100000  | 1 | 500   | 个 | 2 | 8 | 440300 | 2 | 2
产线停产：回流焊、波峰焊、AOI 检测设备整线出让，可现场看机 | 2102 | 10 | -30000 | 1440 | 1286000000 | 12860000 | 128600000 | 0 | 1 | 批 | 1 | 1 | 440300 | 7
示波器 DSO-X 2024A 两台                      | 2101 | 1  | 9000  | 60  | 5200000   | 52000   | 520000   | 0 | 2     | 台 | 1 | 1 | 440300 | 11
`)

/** Part numbers for 36 more sample lots, whose auctions are over. They make the lists several pages long. */
const PAST_PARTS = 'LM358DR TL431A NE555P 74HC595D ULN2003A MAX485 DS18B20 CH340G PC817C IRF540N SS34 1N4007'.split(' ')

function bidsOf(lot: KeptLot, how: 'many' | 'none' | 'refused', buyerWins: boolean, until: number): void {
  if (how === 'none') return
  if (how === 'refused') {
    const price_bid = lot.money_start + lot.money_step
    lot.bids = [{ ordinal_bid: 1, id_auction: bidderNumberOf(RIVALS[0]!), is_accept: 0, price_bid, ltm_bid: until }]
    return
  }
  const bidders = [RIVALS[0]!, RIVALS[1]!, lot.numbers.has(BUYER) ? BUYER : RIVALS[0]!]
  const last = buyerWins ? 11 : 9
  const pause = Math.min(3 * MINUTE, (until - lot.ltm_auction_start) / (last + 1))
  for (let n = 0; n <= last; n++) {
    const refused = n === 7
    lot.bids.unshift({
      ordinal_bid: n + 1,
      id_auction: bidderNumberOf(bidders[n % 3]!),
      is_accept: refused ? 0 : 1,
      price_bid: lot.money_start + (refused ? n - 1 : n) * lot.money_step,
      ltm_bid: Math.round(until - (last - n) * pause),
    })
  }
}

/**
 * Returns a company's bidder number, which other bidders see instead of its name. In the sandbox, a company has the
 * same number for all lots.
 */
export const bidderNumberOf = (company: number): string => String(1_000 + ((company * 7_919 + 4_206) % 9_000))

/** Returns the picture of a sample lot: a component if the lot's name begins with a part number, else a box. */
function pictureFor({ id_goods_revision, name_goods }: KeptLot, quantity: number): string {
  const [code] = /^(?=\S*[A-Z])[\w.-]+/.exec(name_goods) ?? []
  const turn = id_goods_revision % 2
  if (!code) return turn ? '/app/auction/pack.svg' : '/app/orders/box.svg'
  const printed = new URLSearchParams({ code, quantity: String(quantity), batch: '2431' })
  return `${turn ? '/app/auction/reel.svg' : '/app/orders/chip.svg'}?${printed}`
}
const SAMPLE_FILES: Pick<KeptLot, 'samples' | 'papers'> = {
  samples: [
    { index_pic: 12, url_pic: '/app/auction/pack.svg', name_pic: '外箱' },
    { index_pic: 13, url_pic: '/app/orders/label.svg', name_pic: '标签' },
    { index_pic: 8, url_pic: '/app/certificates/portrait.svg', name_pic: '资质' },
  ],
  papers: [
    { name_file: '余料盘点清单.xlsx', md5_file: 'c1', url_file: '/resources/余料盘点清单.xlsx' },
    { name_file: '外箱标签.jpg', md5_file: 'c2', url_file: '/app/orders/label.jpg' },
  ],
}

export const REJECTION_REASONS = [
  { reason_meta: '商品图片', reason_detail: '看不清型号和批号，请重新拍摄' },
  { reason_meta: '物料清单', reason_detail: '清单中的数量与填写的数量不一致' },
]
export const valuationOf = ({ money_start }: KeptLot): KeptLot['valued'] => ({
  price: Math.round(money_start * 0.92),
  evaluate_desc: '参考近三个月同类商品的成交价。<br/>如能补充批次和原厂外箱照片，成交价通常更高。',
})

/** Creates an empty draft that only has a name. */
const blank = (id_goods_revision: number, id_company: number, name_goods: string, now: number): KeptLot => ({
  id_goods_revision,
  type_goods: 3,
  name_goods,
  id_company,
  ltm_create: now,
  state_goods: 1,
  flag_evaluate: 0,
  flag_edit: 0,
  catelog_goods: '',
  id_division: '',
  type_delivery: 0,
  is_green: 0,
  has_tax: 0,
  day_duration_deal: 0,
  ltm_auction_start: now + 7 * DAY,
  ltm_auction_end: now + 8 * DAY,
  money_start: 0,
  money_step: 0,
  money_deposit: 0,
  money_unit: 0,
  is_unit_price: 0,
  amount_goods: 0,
  amount_quantifier: '',
  dura_auction: 0,
  delay_times: 0,
  pictures: [],
  samples: [],
  papers: [],
  reasons: [],
  bids: [],
  limit: 0,
  interested: 0,
  numbers: new Map(RIVALS.map((rival) => [rival, bidderNumberOf(rival)])),
})

/** Creates the sample lots, keyed by id. */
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
      ...blank(id, id_company!, name_goods, Math.min(now, ltm_auction_start) - (2 + (id % 5)) * DAY),
      id_division: id_division!,
      catelog_goods: `C${100 + category!}`,
      ltm_auction_start,
      ltm_auction_end: ltm_auction_start + dura_auction! * MINUTE,
      is_green: id % 4 ? 0 : 1,
      has_tax: id % 3 ? 1 : 0,
      day_duration_deal: 3,
      type_delivery: type_delivery!,
      state_goods: state_goods!,
      flag_evaluate: (figures[15] ?? 0) as KeptLot['flag_evaluate'],
      money_start: money_start!,
      money_step: money_step!,
      money_deposit: money_deposit!,
      is_unit_price: is_unit_price!,
      amount_goods: amount_goods!,
      amount_quantifier: amount_quantifier!,
      dura_auction: dura_auction!,
      money_unit: money_unit!,
      ...structuredClone(SAMPLE_FILES),
      limit: money_start! + 40 * money_step!,
      interested: (id * 37) % 1_300,
    }
    lot.pictures = [{ index: 1, url_pic: pictureFor(lot, amount_goods!) }]
    if (lot.flag_evaluate === 2 || lot.state_goods === -3) lot.valued = valuationOf(lot)
    if (lot.state_goods === -1) lot.reasons = [...REJECTION_REASONS]
    all.set(id, lot)
    return lot
  }

  for (const [n, cells] of LOTS.entries()) {
    const lot = add(cells, 70_001 + n)
    const bidsHere = lot.state_goods === 6 || lot.state_goods === 8
    if (bidsHere && lot.id_company !== 2102) lot.numbers.set(BUYER, bidderNumberOf(BUYER))
    const how = !bidsHere || n === 4 ? 'none' : n === 3 ? 'refused' : 'many'
    bidsOf(lot, how, n === 5, Math.min(now - MINUTE, lot.ltm_auction_end - MINUTE))
    if (lot.state_goods === 8) lot.id_order = 76_000 + n
    if (n === 0) lot.again = true
  }
  for (let n = 0; n < 36; n++) {
    const name = `${PAST_PARTS[n % PAST_PARTS.length]} 余料第 ${n + 1} 批`
    const [state, floor] = [n % 5 ? '8' : '10', 200 + n * 35]
    const start = -(24 + n * 30) * 60
    const cells = `${name}|${2_111 + (n % 20)}|${state}|${start}|60|${floor}|10|${300 + n * 10}000|1|${(n + 1) * 500}|个|1|8|440300|2`
    const lot = add(cells.split('|'), 70_101 + n)
    if (n % 2) lot.numbers.set(BUYER, bidderNumberOf(BUYER))
    if (state === '8') {
      bidsOf(lot, 'many', n % 4 === 1, lot.ltm_auction_end - MINUTE)
      lot.id_order = 76_100 + n
    }
  }
  return all
}

export const lotOf = (world: World, id: unknown): KeptLot | undefined => world.data(lots).get(Number(id))

const nextId = (world: World): number => Math.max(71_000, ...world.data(lots).keys()) + 1

/** Adds a draft with this name to a company's lots. */
export function addLot(world: World, id_company: number, name_goods: string): KeptLot {
  const lot = blank(nextId(world), id_company, name_goods, world.now())
  world.data(lots).set(lot.id_goods_revision, lot)
  return lot
}

/** Copies a lot and starts the auction of the copy at once, so that testers always have a lot to bid for. */
export function relistLot(world: World, lot: KeptLot): KeptLot {
  const id = nextId(world)
  const ltm_auction_start = world.now()
  const fresh: KeptLot = {
    ...lot,
    id_goods_revision: id,
    ltm_auction_start,
    ltm_auction_end: ltm_auction_start + HOUR,
    state_goods: 6,
    delay_times: 0,
    bids: [],
    id_order: undefined,
    numbers: new Map(lot.numbers),
  }
  world.data(lots).set(id, fresh)
  return fresh
}

/**
 * Fields that `lotRecord` removes from a lot: the app loads them with other requests, or they are internal to the
 * sandbox.
 */
const HIDDEN = 'bids numbers limit interested id_order pictures samples papers valued reasons asked again'.split(' ')
export const lotRecord = (lot: KeptLot) =>
  Object.fromEntries(Object.entries(lot).filter(([key]) => !HIDDEN.includes(key)))

/** Returns the full URL of a picture or document. */
export const absoluteUrl = (c: Context, path: string): string => `${new URL(c.req.url).origin}${path}`
/** Returns the URL of the picture that lists show for a lot. */
export const mainPictureOf = (c: Context, { pictures }: KeptLot): string =>
  pictures[0] ? absoluteUrl(c, pictures[0].url_pic) : ''
