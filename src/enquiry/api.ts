import { orAdded, orArrived, rowsOf, tells } from '../shell/changes'
import { type Answer, at, listOf, server } from '../shell/server'
import { askListing } from '../trade/listing/api'
import type { Listing } from '../trade/listing/listing'
import { askEnquiryOf, askQuotation } from '../trade/order/api'
import type {
  Enquiry,
  EnquiryLine,
  Figure,
  Quotation,
  ReceivedEnquiry,
  SentEnquiry,
  Tier,
} from '../trade/quotation/record'

// What is asked about enquiries and quotations. `ask…` only reads; everything else changes something.

// ---- Lists ----

export const SIZE = 10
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
    const asIs = at`${{ asIs: path }}?page=${page}&size=${SIZE}`
    return server.get<Page<Sent>>(code ? at`${{ asIs }}&code=${{ asIs: escape(code) }}` : asIs)
  }

/** What a buyer has asked, and the quotations that have run out since. */
export const askSent = pageOf<SentEnquiry>('/enquiry/list')
export const askExpired = pageOf<Quotation>('/enquiry/list/expired')
/** What a store has been asked, and what it has quoted. */
export const askReceived = pageOf<ReceivedEnquiry>('/quotation/enquiry/list')
export const askQuoted = pageOf<Quotation>('/quotation/list')

// ---- One enquiry. The servers give its lines last first ----

export const askEnquiry = (id: number | string) => server.get<Enquiry>(at`/enquiry/get/${id}`)
export async function askLines(id: number | string): Promise<Answer<EnquiryLine[]> | undefined> {
  const answer = await server.list<EnquiryLine>(at`/enquiry/get/details/${id}`)
  return answer && { ...answer, data: answer.data?.reverse() }
}
/** The addresses of files that explain what is wanted. */
export const askPapers = (id: number) => server.list<{ name: string }>(at`/enquiry/get/specifications/${id}`)
export const askQuotations = (id: number | string) => server.list<Quotation>(at`/enquiry/get/quotations/${id}`)

/** Whom a store may ring up about an enquiry. */
export interface Contact {
  uname: string
  uphone: string
}
export const askContact = (uid: number) => server.get<Contact | null>(at`/anon/user/getphone/${uid}`)

// ---- What a buyer does ----

interface NewEnquiry extends Pick<Enquiry, 'desc_goods' | 'id_division' | 'is_showip'> {
  /** A text once it has been chosen. */
  has_tax: Figure
  hour_expired: number
  /** The main part number first. */
  details: Omit<EnquiryLine, 'id'>[]
  /** The companies that are asked. */
  ids: (number | undefined)[]
}
/** `earlier` is what had been asked for the part number before; no store is asked twice. */
export function sendEnquiry(enquiry: NewEnquiry, earlier: SentEnquiry[] | undefined) {
  const { code, count } = enquiry.details[0]!
  return orAdded(server.post('/enquiry/do', { ...enquiry }), {
    ...sentFor(code),
    before: earlier,
    isIt: ({ desc_goods, details }) => desc_goods === enquiry.desc_goods && Number(details[0]?.count) === Number(count),
  })
}
const sentFor = (code: string) => ({
  alike: `enquiry ${code}`,
  ask: () => rowsOf(askSent(1, code), (data) => data?.list),
})
/** Asks the store of a quotation that has run out once more. */
export const enquireAgain = ({ id, code }: Pick<Quotation, 'id' | 'code'>) =>
  orAdded(server.post(at`/enquiry/reEnquiry/${id}`), {
    ...sentFor(code),
    isIt: ({ details }) => details.some((line) => line.code === code),
  })
export const markAnswersRead = (id: number) => server.post(at`/enquiry/read/quotations/${id}`)
/** Puts a quotation out of the buyer's sight. */
export const ignoreQuotation = ({ id, id_enquiry_detail }: Quotation) =>
  orArrived(server.post(at`/enquiry/ignore/${id}`), async () => {
    const enquiry = (await askEnquiryOf(id_enquiry_detail))?.data
    const left = enquiry && (await askQuotations(enquiry.id))?.data
    return !!left && !left.some((one) => one.id === id)
  })

// ---- What a store does ----

export const markRead = (ids: number[]) => server.post('/quotation/read/enquirys', ids)
export const ignoreEnquiry = ({ id, details }: ReceivedEnquiry) =>
  orArrived(server.post(at`/quotation/delete/${id}`), async () => {
    const left = (await askReceived(1, details[0]?.code))?.data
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
  qty_unit: Figure
  qty_unit_t: string
  min_unit: string
  min_buy: string
  list: Tier[]
  stock: 0
  hour_expired: string
  limit_freepost: string
}
/** Each was begun when its stock was bound: it has prices once it has been sent. */
export const sendQuotations = (quotations: NewQuotation[]) =>
  orArrived(server.post('/quotation/do', quotations), async () =>
    tells(await askQuotation(quotations[0]!.id!), (quotation) => !!quotation?.list?.length),
  )
export const recallQuotation = (id: number) =>
  orArrived(server.get(at`/quotation/recall/${id}`), async () => (await askQuotation(id))?.data?.flag_recall === 1)

// ---- The stock that answers a line ----

/** The store's own listings for a part number, or, when there are none, for what begins like it. */
export async function askStock(code: string): Promise<Answer<Listing[]> | undefined> {
  const of = (text: string) => server.list<Listing>('/quotation/query/goodsIC/by/code', { code: text }, { asIs: true })
  const answer = await of(code)
  return answer?.res === 's' && !answer.data?.length ? of(code.slice(0, 4)) : answer
}

/** As it is typed. */
export type NewStock = Pick<Listing, 'code_goods' | 'brand_goods' | 'package_goods' | 'batch_no'> & { stock: string }
export const addStock = (stock: NewStock) =>
  orArrived(server.post<Listing>('/quotation/add/stock', { ...stock }), async () => {
    const wanted = Object.entries(stock) as [keyof NewStock, string][]
    const shelf = (await askStock(stock.code_goods))?.data
    return shelf && (shelf.find((one) => wanted.every(([name, text]) => String(one[name] ?? '') === text)) ?? false)
  })
export const countStock = (id: number, stock: number) =>
  orArrived(
    server.post(at`/ic/update/stock/${id}?stock=${stock}`),
    async () => Number((await askListing(id))?.data?.stock) === stock,
  )
/** Begins the quotation of a line. Bound twice, the later binding counts. */
export const bindStock = (line: string, goods: number) =>
  server.post<Pick<Quotation, 'id' | 'id_goods'>>(at`/quotation/connect/${line}/${goods}`)
