import { piecesOf, tierFor } from '../../src/enquiry/ladder'
import type { Enquiry, EnquiryLine, Quotation, Tier } from '../../src/enquiry/record'
import { BUYERS, RECEIVED, SENT } from './buyers'
import { type Goods, market } from './market'
import { notify } from './notices'
import { holderOf } from './purses'
import type { Person, World } from './world'

/** An enquiry with what the servers alone know about it. */
export interface KeptEnquiry extends Enquiry {
  /** Each company asked, and what became of the enquiry there. */
  asked: { id_company: number; read: boolean; ignored: boolean }[]
  specifications: { name: string }[]
  hour_expired: number
  type_buyer: number
}

export interface KeptQuotation extends Quotation {
  id_enquiry: number
  /** What the buyer did with it. */
  seen: boolean
  ignored: boolean
}

const HOUR = 3_600_000

/** Enquiries and what stores have answered, the newest first: `world.part(enquiries)`. */
export function enquiries(world: World) {
  const kept = {
    enquiries: [] as KeptEnquiry[],
    quotations: [] as KeptQuotation[],
    /** Quotations begun by binding a listing to a line, by their id. */
    drafts: new Map<number, { line: number; goods: number }>(),
    /** Who asks from outside, by his user id. */
    strangers: new Map(BUYERS.map(([uname = '', uphone = ''], n) => [6_201 + n, { uname, uphone }])),
  }
  seedSent(world, kept)
  seedReceived(world, kept)
  return kept
}
type Kept = ReturnType<typeof enquiries>

/** What a buyer writes. The servers add the rest. */
export interface Written extends Pick<
  KeptEnquiry,
  'uid' | 'desc_goods' | 'id_division' | 'has_tax' | 'is_showip' | 'hour_expired'
> {
  details: Omit<EnquiryLine, 'id'>[]
  ip?: string
  type_buyer?: number
}

function keep(world: World, kept: Kept, written: Written, companies: number[], at = world.now()): KeptEnquiry {
  const enquiry = {
    type_buyer: 1,
    ip: '广东深圳',
    ...written,
    id: world.id(),
    details: written.details.map((line) => ({ ...line, id: world.id() })),
    ltm_create: at,
    ltm_expired: at + written.hour_expired * HOUR,
    asked: [...new Set(companies)].map((id_company) => ({ id_company, read: false, ignored: false })),
    specifications: [],
  }
  kept.enquiries.unshift(enquiry)
  kept.enquiries.sort((a, b) => b.ltm_create - a.ltm_create)
  return enquiry
}

/** Sends an enquiry. The stores that nobody plays answer after some seconds, each in a manner of its own. */
export function sendEnquiry(world: World, written: Written, companies: number[]): KeptEnquiry {
  const kept = world.part(enquiries)
  const enquiry = keep(world, kept, written, companies)
  tellStores(world, enquiry)
  for (const [n, { id_company }] of enquiry.asked.entries()) {
    world.after(4_000 + n * 3_000, () => {
      if (world.isPlayed(id_company)) return
      answer(world, kept, enquiry, id_company, n)
      tellBuyer(world, enquiry)
    })
  }
  return enquiry
}

const partsOf = ({ details }: KeptEnquiry) => `<b>${details.map(({ code }) => code).join('、')}</b>`

function tellStores(world: World, enquiry: KeptEnquiry): void {
  for (const { id_company } of enquiry.asked)
    notify(world, id_company, { type_msg: 80, id_ref: enquiry.id, content_msg: '收到新询价', text: partsOf(enquiry) })
}

export function tellBuyer(world: World, enquiry: KeptEnquiry): void {
  const buyer = world.people.find(({ user }) => user.id === enquiry.uid)
  const text = partsOf(enquiry)
  if (buyer) notify(world, holderOf(buyer), { type_msg: 81, id_ref: enquiry.id, content_msg: '收到新报价', text })
}

/** What a store quotes. The servers add the rest. */
export type Quoted = Pick<
  Quotation,
  | 'id'
  | 'id_goods'
  | 'code'
  | 'brand'
  | 'goods_package'
  | 'batch_no'
  | 'day_delivery'
  | 'qty_unit'
  | 'min_unit'
  | 'min_buy'
  | 'list'
  | 'limit_freepost'
  | 'desc_goods'
> & { hour_expired: number }

export function quote(
  world: World,
  kept: Kept,
  enquiry: KeptEnquiry,
  line: EnquiryLine,
  by: { id_company: number; uid: number },
  { hour_expired, ...quoted }: Quoted,
  at = world.now(),
): KeptQuotation {
  const wanted = Number(line.count) / piecesOf(quoted.qty_unit)
  const quotation = {
    ...quoted,
    ...by,
    id_enquiry: enquiry.id,
    id_enquiry_detail: line.id,
    price: (tierFor(quoted.list, wanted) ?? quoted.list.at(-1))?.price ?? 0,
    stock: 0,
    ltm_expired: at + hour_expired * HOUR,
    flag_recall: 0,
    id_division: enquiry.id_division,
    has_tax: enquiry.has_tax,
    seen: false,
    ignored: false,
  }
  kept.quotations.unshift(quotation)
  return quotation
}

/** How the stores that nobody plays answer, in turn: every sixth not at all. */
const MANNERS = [
  { percent: 100, days: 3, hours: 72, freepost: 500 },
  { percent: 104, days: 1, hours: 24, freepost: 0 },
  { percent: 96, days: 5, hours: 120, freepost: 1_000, short: true },
  { percent: 91, days: 15, hours: 168, freepost: 500, batch: '2021+' },
  { percent: 98, days: 2, hours: 48, freepost: 0, thousands: true },
  undefined,
]
const WORDS = ['', '原装正品，整盘未拆封', '现货，今天下单明天发货', '可提供原厂标签照片与出货证明']

function answer(world: World, kept: Kept, enquiry: KeptEnquiry, id_company: number, n: number, at = world.now()): void {
  const manner = MANNERS[n % MANNERS.length]
  if (!manner) return
  const { goods, parts } = world.part(market)
  for (const line of enquiry.details) {
    const code = line.code.toUpperCase()
    const own = goods.find((one) => one.id_company === id_company && one.code_goods.toUpperCase() === code)
    if (!own && line.flag_replace) continue
    const wanted = Number(line.count)
    const stock = Math.ceil(wanted * (manner.short ? 0.6 : 2 + n * 1.5))
    const enough = own && own.stock >= wanted && !manner.short
    const listing = enough ? own : addListing(world, id_company, { ...line, stock })

    const pieces = manner.thousands && wanted >= 100_000 ? 1_000 : 1
    const price = parts.find((part) => part.code.toUpperCase() === code)?.price ?? 20_000
    const list = ladderFor(wanted / pieces, (price * pieces * manner.percent) / 100, listing.stock / pieces)
    const min_buy = Number(list[0]!.min_qty)
    quote(
      world,
      kept,
      enquiry,
      line,
      { id_company, uid: id_company * 10 },
      {
        id: world.id(),
        id_goods: listing.id,
        code: line.code,
        brand: line.brand,
        goods_package: line.goods_package,
        batch_no: manner.batch ?? line.batch_no,
        day_delivery: manner.days,
        qty_unit: pieces === 1 ? 1 : 2,
        min_unit: 10 ** Math.floor(Math.log10(min_buy)),
        min_buy,
        list,
        limit_freepost: manner.freepost,
        desc_goods: WORDS[n % WORDS.length] || enquiry.desc_goods,
        hour_expired: manner.hours,
      },
      at,
    )
  }
}

/** Up to three tiers around the quantity that was asked for, as far as the stock goes. */
function ladderFor(wanted: number, price: number, stock: number): Tier[] {
  const rounded = (value: number, digits: number) => Math.max(1, Number(value.toPrecision(digits)))
  const starts = [...new Set([wanted / 5, wanted / 2, wanted * 1.6].map((from) => rounded(from, 1)))]
  const least = Math.max(starts[0]!, Math.floor(stock))
  const steps = starts.filter((from) => from <= least)
  return steps.map((min_qty, n) => ({
    min_qty,
    max_qty: (steps[n + 1] ?? least + 1) - 1,
    price: Math.round(rounded(price * [1.08, 1, 0.94][n]!, 3)),
  }))
}

/** A listing that a seller adds while he quotes. It stays a draft, which no search finds. */
export function addListing(
  world: World,
  id_company: number,
  {
    code,
    brand,
    goods_package,
    batch_no,
    stock,
  }: Omit<EnquiryLine, 'id' | 'count' | 'ltm_delivery' | 'flag_replace'> & {
    stock: number
  },
): Goods {
  const { goods } = world.part(market)
  const listing: Goods = {
    id: world.id(),
    id_company,
    code_goods: code,
    brand_goods: brand,
    package_goods: goods_package,
    batch_no,
    stock,
    stock_withhold: 0,
    min_buy: 1,
    desc_goods: '',
    url_pic: '',
    name_attachment: '',
    url_file: '',
    category_goods: '',
    state_goods: 1,
    ltm_create: world.now(),
    ltm_puton: 0,
    days_expire: 365,
    prices: [],
    deliveries: [],
    is_top: false,
  }
  goods.push(listing)
  return listing
}

// ---- What is there from the beginning ----

const SELLER = 2102

function seedSent(world: World, kept: Kept): void {
  const buyer = world.person('buyer')
  const { goods, parts } = world.part(market)
  const played = new Set(world.people.map(({ company }) => company?.company_id))
  for (const [codes = '', batch_no = '', count, ago, hours, answers, desc_goods = ''] of SENT) {
    const at = world.now() - Number(ago) * HOUR
    const details = codes.split(', ').map((code, n) => lineOf(parts, code, batch_no, Number(count), at, n))
    const offers = goods.filter((one) => one.code_goods === details[0]!.code).sort((a, b) => b.stock - a.stock)
    const sellers = offers.map((one) => one.id_company)
    const others = sellers.filter((id) => !played.has(id)).slice(0, Math.max(2, Number(answers)))
    const written = { uid: buyer.user.id, details, desc_goods, id_division: '440304', has_tax: 1, is_showip: 1 }
    const enquiry = keep(
      world,
      kept,
      { ...written, hour_expired: Number(hours) },
      sellers.includes(SELLER) ? [SELLER, ...others] : others,
      at,
    )
    for (const [n, id] of others.slice(0, Number(answers)).entries())
      answer(world, kept, enquiry, id, n, at + (n + 1) * 900_000)

    const own = kept.quotations.filter(({ id_enquiry }) => id_enquiry === enquiry.id)
    // He has looked at what came yesterday. Of many answers he has put one away, and one was taken back.
    for (const quotation of own) quotation.seen = Number(ago) > 24
    if (own.length < 8) continue
    own[1]!.flag_recall = 1
    own[2]!.ignored = true
  }
}

function lineOf(
  parts: ReturnType<typeof market>['parts'],
  code: string,
  batch_no: string,
  count: number,
  at: number,
  n: number,
): Omit<EnquiryLine, 'id'> {
  const { brand = '', pack = '' } = parts.find((part) => part.code === code) ?? {}
  const day = new Date(at + 10 * 24 * HOUR).setUTCHours(0, 0, 0, 0)
  return { code, brand, goods_package: pack, batch_no, count, ltm_delivery: day, flag_replace: n ? 1 : 0 }
}

function seedReceived(world: World, kept: Kept): void {
  const seller = world.person('seller')
  for (const [n, row] of RECEIVED.entries()) {
    const at = world.now() - Number(row[3]) * HOUR
    const enquiry = arrive(world, kept, n, at)
    if (!row[7]) continue
    answer(world, kept, enquiry, SELLER, n % 3, at + HOUR)
    for (const quotation of kept.quotations) if (quotation.id_company === SELLER) quotation.uid = seller.user.id
  }
  // From now on one comes now and then.
  let next = 0
  const comeAgain = () => {
    tellStores(world, arrive(world, kept, next++))
    world.after(300_000, comeAgain)
  }
  world.after(60_000, comeAgain)
}

/** Somebody from outside asks those whom people play. */
function arrive(world: World, kept: Kept, n: number, at = world.now()): KeptEnquiry {
  const [codes = '', batch_no = '', count, , hours, is_showip, papers, , desc_goods = ''] =
    RECEIVED[n % RECEIVED.length]!
  const who = n % BUYERS.length
  const [, , ip, id_division = '', type_buyer] = BUYERS[who]!
  const { parts } = world.part(market)
  const enquiry = keep(
    world,
    kept,
    {
      uid: 6_201 + who,
      details: codes.split(', ').map((code, m) => lineOf(parts, code, batch_no, Number(count), at, m)),
      desc_goods,
      id_division,
      has_tax: n % 2,
      is_showip: Number(is_showip),
      hour_expired: Number(hours),
      ip,
      type_buyer: Number(type_buyer),
    },
    world.people.flatMap(({ company, roles }) => (company && roles.includes(9) ? company.company_id : [])),
    at,
  )
  // The file host puts 18 digits before a file's own name.
  if (papers) {
    enquiry.specifications = papers
      .split(', ')
      .map((name, m) => ({ name: `/resources/${`2026${enquiry.id}${m}`.padEnd(18, '0')}${name}` }))
  }
  return enquiry
}

/** The contact of a buyer, whether he is one of the people or asks from outside. */
export function contactOf(world: World, uid: number): Pick<Person['user'], 'uname' | 'uphone'> | undefined {
  return world.people.find(({ user }) => user.id === uid)?.user ?? world.part(enquiries).strangers.get(uid)
}
