import { piecesPerUnit, tierFor } from '../../src/trade/quotation/price_tiers'
import type { Enquiry, EnquiryLine, Quotation } from '../../src/trade/quotation/record'
import { type Goods, market } from './market'
import { notify } from './notices'
import { holderOf } from './purses'
import type { World } from './world'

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

/** Enquiries and what stores have answered, the newest first: `world.data(enquiries)`. */
export const enquiries = () => ({
  enquiries: [] as KeptEnquiry[],
  quotations: [] as KeptQuotation[],
  /** Quotations begun by binding a listing to a line, by their id. */
  drafts: new Map<number, { line: number; goods: number }>(),
})

const HOUR = 3_600_000

/** What a buyer writes. The servers add the rest. */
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

/** What a store quotes. The servers add the rest. */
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
  const told = { type_msg: 80, id_ref: enquiry.id, content_msg: '收到新询价', text: partsOf(enquiry) }
  for (const { id_company } of enquiry.asked) notify(world, id_company, { ...told, push: 'ENQUIRY' })
}

export function tellBuyer(world: World, enquiry: KeptEnquiry): void {
  const buyer = world.people.find(({ user }) => user.id === enquiry.uid)
  const told = { type_msg: 81, id_ref: enquiry.id, content_msg: '收到新报价', text: partsOf(enquiry) }
  if (buyer) notify(world, holderOf(buyer), { ...told, push: 'QUOTATION' })
}

type Stock = Pick<EnquiryLine, 'code' | 'brand' | 'goods_package' | 'batch_no'> & { stock: number }

/** A listing that a seller adds while he quotes. It stays a draft, which no search finds. */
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
