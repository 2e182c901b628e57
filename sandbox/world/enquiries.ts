import { piecesPerUnit, tierFor } from '../../src/trade/quotation/price_tiers'
import type { Enquiry, EnquiryLine, Quotation } from '../../src/trade/quotation/record'
import { type Goods, market } from './market'
import { notify } from './notices'
import { holderOf } from './purses'
import type { World } from './world'

/** An enquiry as the servers store it: the record that the app gets, and data that only the servers need. */
export interface KeptEnquiry extends Enquiry {
  /** The companies that got the enquiry, and whether each has read or ignored it. */
  asked: { id_company: number; read: boolean; ignored: boolean }[]
  specifications: { name: string }[]
  hour_expired: number
  type_buyer: number
}

export interface KeptQuotation extends Quotation {
  id_enquiry: number
  /** Whether the buyer has seen the quotation. */
  seen: boolean
  /** Whether the buyer has removed the quotation from his lists. */
  ignored: boolean
}

/** All enquiries and quotations, the newest first. Get them with `world.data(enquiries)`. */
export const enquiries = () => ({
  enquiries: [] as KeptEnquiry[],
  quotations: [] as KeptQuotation[],
  /** Quotations that sellers have begun but not sent, keyed by id. Each connects a line of an enquiry to a listing. */
  drafts: new Map<number, { line: number; goods: number }>(),
})

const HOUR = 3_600_000

/** The fields of an enquiry that the buyer's app sends. `addEnquiry` adds the others. */
export interface NewEnquiry extends Pick<
  KeptEnquiry,
  'uid' | 'desc_goods' | 'id_division' | 'has_tax' | 'is_showip' | 'hour_expired'
> {
  details: Omit<EnquiryLine, 'id'>[]
  ip?: string
  type_buyer?: number
  specifications?: { name: string }[]
}

export function addEnquiry(world: World, written: NewEnquiry, companies: number[], at = world.now()): KeptEnquiry {
  const enquiry: KeptEnquiry = {
    type_buyer: 1,
    ip: '广东深圳',
    specifications: [],
    ...written,
    id: world.newId(),
    details: written.details.map((line) => ({ ...line, id: world.newId() })),
    ltm_create: at,
    ltm_expired: at + written.hour_expired * HOUR,
    asked: [...new Set(companies)].map((id_company) => ({ id_company, read: false, ignored: false })),
  }
  const all = world.data(enquiries).enquiries
  all.unshift(enquiry)
  all.sort((a, b) => b.ltm_create - a.ltm_create)
  return enquiry
}

/** The fields of a quotation that the store's app sends. `quote` adds the others. */
export type NewQuotation = Pick<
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
  enquiry: KeptEnquiry,
  line: EnquiryLine,
  by: { id_company: number; uid: number },
  { hour_expired, ...quoted }: NewQuotation,
  at = world.now(),
): KeptQuotation {
  const wanted = Number(line.count) / piecesPerUnit(quoted.qty_unit)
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
  world.data(enquiries).quotations.unshift(quotation)
  return quotation
}

const partsOf = ({ details }: KeptEnquiry) => `<b>${details.map(({ code }) => code).join('、')}</b>`

export function tellStores(world: World, enquiry: KeptEnquiry): void {
  const notice = { type_msg: 80, id_ref: enquiry.id, content_msg: '收到新询价', text: partsOf(enquiry) }
  for (const { id_company } of enquiry.asked) notify(world, id_company, { ...notice, push: 'ENQUIRY' })
}

export function tellBuyer(world: World, enquiry: KeptEnquiry): void {
  const buyer = world.people.find(({ user }) => user.id === enquiry.uid)
  const notice = { type_msg: 81, id_ref: enquiry.id, content_msg: '收到新报价', text: partsOf(enquiry) }
  if (buyer) notify(world, holderOf(buyer), { ...notice, push: 'QUOTATION' })
}

type Stock = Pick<EnquiryLine, 'code' | 'brand' | 'goods_package' | 'batch_no'> & { stock: number }

/** Adds a listing that a seller creates while he writes a quotation. It stays a draft, so searches don't find it. */
export function addDraftListing(
  world: World,
  id_company: number,
  { code, brand, goods_package, batch_no, stock }: Stock,
): Goods {
  const { goods } = world.data(market)
  const listing: Goods = {
    id: world.newId(),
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
