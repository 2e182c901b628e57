import { extractRows, mapIfSuccess, verifyAddedIfLost, verifyIfLost } from '../shell/lost_responses'
import { type ApiResponse, listOf, server, uri } from '../shell/server'
import { askListing } from '../trade/listing/api'
import type { Listing } from '../trade/listing/listing'
import { askEnquiryOf, askQuotation } from '../trade/order/api'
import type {
  Enquiry,
  EnquiryLine,
  NumberOrText,
  Quotation,
  QuotationTier,
  ReceivedEnquiry,
  SentEnquiry,
} from '../trade/quotation/record'

// What is asked about enquiries and quotations. `ask…` only reads; everything else changes something.

// ---- Lists ----

export const PAGE_SIZE = 10
export interface Page<Sent> {
  list?: Sent[]
  totalPage?: number
}

/**
 * A page of a list, of what holds `code`. The servers want that text in the classic escape, which `server.get` would encode
 * once more.
 */
const pageOf =
  <Sent>(path: string) =>
  (page: number, code = '') => {
    const asIs = uri`${{ asIs: path }}?page=${page}&size=${PAGE_SIZE}`
    return server.get<Page<Sent>>(code ? uri`${{ asIs }}&code=${{ asIs: escape(code) }}` : asIs)
  }

/** What a buyer has asked, and the quotations that have run out since. */
export const askSentEnquiries = pageOf<SentEnquiry>('/enquiry/list')
export const askExpiredQuotations = pageOf<Quotation>('/enquiry/list/expired')
/** What a store has been asked, and what it has quoted. */
export const askReceivedEnquiries = pageOf<ReceivedEnquiry>('/quotation/enquiry/list')
export const askSentQuotations = pageOf<Quotation>('/quotation/list')

// ---- One enquiry. The servers give its lines last first ----

export const askEnquiry = (id: number | string) => server.get<Enquiry>(uri`/enquiry/get/${id}`)
export async function askEnquiryLines(id: number | string): Promise<ApiResponse<EnquiryLine[]> | undefined> {
  const response = await server.list<EnquiryLine>(uri`/enquiry/get/details/${id}`)
  return response && { ...response, data: response.data?.reverse() }
}
/** The addresses of files that explain what is wanted. */
export const askAttachments = (id: number) => server.list<{ name: string }>(uri`/enquiry/get/specifications/${id}`)
export const askQuotations = (id: number | string) => server.list<Quotation>(uri`/enquiry/get/quotations/${id}`)

/** Whom a store may ring up about an enquiry. */
export interface Contact {
  uname: string
  uphone: string
}
export const askContact = (uid: number) => server.get<Contact | null>(uri`/anon/user/getphone/${uid}`)

// ---- What a buyer does ----

interface NewEnquiry extends Pick<Enquiry, 'desc_goods' | 'id_division' | 'is_showip'> {
  /** A text once it has been chosen. */
  has_tax: NumberOrText
  hour_expired: number
  /** The main part number first. */
  details: Omit<EnquiryLine, 'id'>[]
  /** The companies that are asked. */
  ids: (number | undefined)[]
}
/** `earlier` is what had been asked for the part number before; no store is asked twice. */
export function sendEnquiry(enquiry: NewEnquiry, earlier: SentEnquiry[] | undefined) {
  const { code, count } = enquiry.details[0]!
  return verifyAddedIfLost(server.post('/enquiry/do', { ...enquiry }), {
    ...sentFor(code),
    rowsBefore: earlier,
    matches: ({ desc_goods, details }) =>
      desc_goods === enquiry.desc_goods && Number(details[0]?.count) === Number(count),
  })
}
const sentFor = (code: string) => ({
  duplicateKey: `enquiry ${code}`,
  ask: () => extractRows(askSentEnquiries(1, code), (data) => data?.list),
})
/** Asks the store of a quotation that has run out once more. */
export const enquireAgain = ({ id, code }: Pick<Quotation, 'id' | 'code'>) =>
  verifyAddedIfLost(server.post(uri`/enquiry/reEnquiry/${id}`), {
    ...sentFor(code),
    matches: ({ details }) => details.some((line) => line.code === code),
  })
export const markQuotationsRead = (id: number) => server.post(uri`/enquiry/read/quotations/${id}`)
/** Puts a quotation out of the buyer's sight. */
export const ignoreQuotation = ({ id, id_enquiry_detail }: Quotation) =>
  verifyIfLost(server.post(uri`/enquiry/ignore/${id}`), async () => {
    const enquiry = (await askEnquiryOf(id_enquiry_detail))?.data
    const left = enquiry && (await askQuotations(enquiry.id))?.data
    return !!left && !left.some((one) => one.id === id)
  })

// ---- What a store does ----

export const markEnquiriesRead = (ids: number[]) => server.post('/quotation/read/enquirys', ids)
export const ignoreEnquiry = ({ id, details }: ReceivedEnquiry) =>
  verifyIfLost(server.post(uri`/quotation/delete/${id}`), async () => {
    const left = (await askReceivedEnquiries(1, details[0]?.code))?.data
    return !!left && Number(left.totalPage) <= 1 && !listOf(left.list).some((one) => one.id === id)
  })

export interface NewQuotation extends Partial<Pick<Quotation, 'id' | 'id_goods'>> {
  id_enquiry_detail: number
  goods_data?: Listing
  code: string
  brand: string
  goods_package: string
  batch_no: string
  desc_goods: string
  day_delivery: string
  day_delivery_t: string
  qty_unit: NumberOrText
  qty_unit_t: string
  min_unit: string
  min_buy: string
  list: QuotationTier[]
  stock: 0
  hour_expired: string
  limit_freepost: string
}
/** Each was begun when its stock was bound: it has prices once it has been sent. */
export const sendQuotations = (quotations: NewQuotation[]) =>
  verifyIfLost(server.post('/quotation/do', quotations), async () =>
    mapIfSuccess(await askQuotation(quotations[0]!.id!), (quotation) => !!quotation?.list?.length),
  )
export const recallQuotation = (id: number) =>
  verifyIfLost(server.get(uri`/quotation/recall/${id}`), async () => (await askQuotation(id))?.data?.flag_recall === 1)

// ---- The stock that answers a line ----

/** The store's own listings for a part number, or, when there are none, for what begins like it. */
export async function askStockListings(code: string): Promise<ApiResponse<Listing[]> | undefined> {
  const of = (text: string) => server.list<Listing>('/quotation/query/goodsIC/by/code', { code: text }, { asIs: true })
  const response = await of(code)
  return response?.res === 's' && !response.data?.length ? of(code.slice(0, 4)) : response
}

/** As it is typed. */
export type NewStock = Pick<Listing, 'code_goods' | 'brand_goods' | 'package_goods' | 'batch_no'> & { stock: string }
export const addStock = (stock: NewStock) =>
  verifyIfLost(server.post<Listing>('/quotation/add/stock', { ...stock }), async () => {
    const wanted = Object.entries(stock) as [keyof NewStock, string][]
    const shelf = (await askStockListings(stock.code_goods))?.data
    return shelf && (shelf.find((one) => wanted.every(([name, text]) => String(one[name] ?? '') === text)) ?? false)
  })
export const updateStock = (id: number, stock: number) =>
  verifyIfLost(
    server.post(uri`/ic/update/stock/${id}?stock=${stock}`),
    async () => Number((await askListing(id))?.data?.stock) === stock,
  )
/** Begins the quotation of a line. Bound twice, the later binding counts. */
export const bindStockToLine = (line: string, goods: number) =>
  server.post<Pick<Quotation, 'id' | 'id_goods'>>(uri`/quotation/connect/${line}/${goods}`)
