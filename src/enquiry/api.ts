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

// Requests about enquiries and quotations. Functions named `ask…` only read; the others change data.

// ---- Lists of enquiries and quotations ----

export const PAGE_SIZE = 10
export interface Page<Sent> {
  list?: Sent[]
  totalPage?: number
}

/**
 * Returns a function that loads one page of a list, filtered by part number (`code`). The servers expect `code` encoded
 * with JavaScript's old `escape`. So `code` is written into the URL here: as a query value, it would be encoded a
 * second time by `server.get`.
 */
const pageOf =
  <Sent>(path: string) =>
  (page: number, code = '') => {
    const asIs = uri`${{ asIs: path }}?page=${page}&size=${PAGE_SIZE}`
    return server.get<Page<Sent>>(code ? uri`${{ asIs }}&code=${{ asIs: escape(code) }}` : asIs)
  }

/** Loads the enquiries that the user has sent as a buyer. */
export const askSentEnquiries = pageOf<SentEnquiry>('/enquiry/list')
/** Loads the expired quotations that the user has received as a buyer. */
export const askExpiredQuotations = pageOf<Quotation>('/enquiry/list/expired')
/** Loads the enquiries that the user's store has received and not answered yet. */
export const askReceivedEnquiries = pageOf<ReceivedEnquiry>('/quotation/enquiry/list')
/** Loads the quotations that the user's store has sent. */
export const askSentQuotations = pageOf<Quotation>('/quotation/list')

// ---- One enquiry ----

export const askEnquiry = (id: number | string) => server.get<Enquiry>(uri`/enquiry/get/${id}`)
/** Loads the part numbers of an enquiry. Reverses the list, because the servers send the main part number last. */
export async function askEnquiryLines(id: number | string): Promise<ApiResponse<EnquiryLine[]> | undefined> {
  const response = await server.list<EnquiryLine>(uri`/enquiry/get/details/${id}`)
  return response && { ...response, data: response.data?.reverse() }
}
/** Loads the files that the buyer attached to an enquiry. `name` is the URL of a file. */
export const askAttachments = (id: number) => server.list<{ name: string }>(uri`/enquiry/get/specifications/${id}`)
export const askQuotations = (id: number | string) => server.list<Quotation>(uri`/enquiry/get/quotations/${id}`)

/** Name and phone number of the buyer who sent an enquiry. */
export interface Contact {
  uname: string
  uphone: string
}
export const askContact = (uid: number) => server.get<Contact | null>(uri`/anon/user/getphone/${uid}`)

// ---- Requests that change data, sent by buyers ----

interface NewEnquiry extends Pick<Enquiry, 'desc_goods' | 'id_division' | 'is_showip'> {
  /** Whether the buyer wants a tax invoice: '1' yes, '0' no, or the number 0 if he hasn't chosen an option. */
  has_tax: NumberOrText
  hour_expired: number
  /** The part number that the buyer wants, followed by the replacements that he would also accept. */
  details: Omit<EnquiryLine, 'id'>[]
  /** Company ids of the stores that get the enquiry. */
  ids: (number | undefined)[]
}
/**
 * Sends an enquiry. `enquiriesBefore`: the user's earlier enquiries for the same part number. If the response is lost, the
 * app loads these enquiries again. If there is a new one, the servers have received this enquiry, and it isn't sent twice.
 */
export function sendEnquiry(enquiry: NewEnquiry, enquiriesBefore: SentEnquiry[] | undefined) {
  const { code, count } = enquiry.details[0]!
  return verifyAddedIfLost(server.post('/enquiry/do', { ...enquiry }), {
    ...sentFor(code),
    rowsBefore: enquiriesBefore,
    matches: ({ desc_goods, details }) =>
      desc_goods === enquiry.desc_goods && Number(details[0]?.count) === Number(count),
  })
}
/**
 * Returns options of `verifyAddedIfLost` for sending an enquiry. If the response is lost, the app looks for the new
 * enquiry among the buyer's enquiries for the same part number.
 */
const sentFor = (code: string) => ({
  duplicateKey: `enquiry ${code}`,
  ask: () => extractRows(askSentEnquiries(1, code), (data) => data?.list),
})
/** Sends the enquiry behind an expired quotation again, only to the store that wrote the quotation. */
export const enquireAgain = ({ id, code }: Pick<Quotation, 'id' | 'code'>) =>
  verifyAddedIfLost(server.post(uri`/enquiry/reEnquiry/${id}`), {
    ...sentFor(code),
    matches: ({ details }) => details.some((line) => line.code === code),
  })
export const markQuotationsRead = (id: number) => server.post(uri`/enquiry/read/quotations/${id}`)
/** Removes a quotation from the buyer's lists. */
export const ignoreQuotation = ({ id, id_enquiry_detail }: Quotation) =>
  verifyIfLost(server.post(uri`/enquiry/ignore/${id}`), async () => {
    const enquiry = (await askEnquiryOf(id_enquiry_detail))?.data
    const left = enquiry && (await askQuotations(enquiry.id))?.data
    return !!left && !left.some((one) => one.id === id)
  })

// ---- Requests that change data, sent by stores ----

export const markEnquiriesRead = (ids: number[]) => server.post('/quotation/read/enquirys', ids)
/** Removes an enquiry from the inbox of the user's store. */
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
/**
 * Sends the prices and terms of quotations. The server created the quotations earlier, without prices, when the store
 * chose a listing for each. So if the response is lost, prices in the first quotation show that the request has
 * arrived.
 */
export const sendQuotations = (quotations: NewQuotation[]) =>
  verifyIfLost(server.post('/quotation/do', quotations), async () =>
    mapIfSuccess(await askQuotation(quotations[0]!.id!), (quotation) => !!quotation?.list?.length),
  )
export const recallQuotation = (id: number) =>
  verifyIfLost(server.get(uri`/quotation/recall/${id}`), async () => (await askQuotation(id))?.data?.flag_recall === 1)

// ---- The store's listings, from which a quotation offers goods ----

/** Searches the store's own listings for a part number. If none is found, searches for its first four characters. */
export async function askStockListings(code: string): Promise<ApiResponse<Listing[]> | undefined> {
  const of = (text: string) => server.list<Listing>('/quotation/query/goodsIC/by/code', { code: text }, { asIs: true })
  const response = await of(code)
  return response?.res === 's' && !response.data?.length ? of(code.slice(0, 4)) : response
}

/** A new listing as the user typed it. So `stock` is a text, not a number. */
export type NewStock = Pick<Listing, 'code_goods' | 'brand_goods' | 'package_goods' | 'batch_no'> & { stock: string }
export const addStock = (stock: NewStock) =>
  verifyIfLost(server.post<Listing>('/quotation/add/stock', { ...stock }), async () => {
    const wanted = Object.entries(stock) as [keyof NewStock, string][]
    const found = (await askStockListings(stock.code_goods))?.data
    return found && (found.find((one) => wanted.every(([name, text]) => String(one[name] ?? '') === text)) ?? false)
  })
export const updateStock = (id: number, stock: number) =>
  verifyIfLost(
    server.post(uri`/ic/update/stock/${id}?stock=${stock}`),
    async () => Number((await askListing(id))?.data?.stock) === stock,
  )
/**
 * Creates the store's quotation for one part number of an enquiry, still without prices, and links the quotation to a
 * listing. `line`, `goods`: ids of the part number and of the listing. Calling this again only replaces the listing.
 */
export const bindStockToLine = (line: string, goods: number) =>
  server.post<Pick<Quotation, 'id' | 'id_goods'>>(uri`/quotation/connect/${line}/${goods}`)
