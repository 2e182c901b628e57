import { settings } from '../settings'
import { orAdded, orArrived, rowsOf } from '../shell/changes'
import { at, server } from '../shell/server'
import type { Offer } from '../trade/listing/listing'
import { PUBLIC } from '../trade/store/api'
import type { Store } from '../trade/store/store'
import type { BuyerReply, NewRequest, PurchaseRequest, ReportType, SellerMessage } from './seeking/seek'

// What is asked about goods on offer and about purchase requests. `ask…` only reads; everything else changes something.

type Id = number | string

// ---- The mall's home ----

/** Two lists that the marketplace writes by hand. */
export const askDesignated = () => server.text(settings.designatedGoods)
export const askRecommended = () => server.text(settings.recommendedStores)
/** What these companies and listings have in stock, the best first. */
export const askHotOffers = (ids: Id[]) => server.post<Offer[]>('/anon/ic/query/by/norecom', ids)

// ---- Searching ----

export interface Found {
  /** What each store has, store by store. */
  list?: Offer[][]
  /** Placed above the others, for all pages. */
  topids?: Offer[]
}
export const askOffers = (query: { code: string; page_no: number; page_size: number; validCode: string }) =>
  server.post<Found>('/anon/ic/query/pc', query)

/** The stores that hold the label of a category; one that holds several comes as often. */
export const askLabelled = (id_category: string) =>
  server.list<Pick<Store, 'id_company' | 'name'>>(at`/anon/shoplabel/shops/${id_category}`, {}, PUBLIC)

/** Leaves word with the marketplace. */
export const leaveWord = (words: Record<string, string>) => server.post('/icquerys/add', words)

// ---- Favourites ----

export const askIsFavourite = (id: Id) => server.get<'y' | 'n'>(at`/ic/store/check/${id}`)
export const setFavourite = (id: Id, on: boolean) =>
  orArrived(server.post(on ? at`/ic/store/${id}` : at`/ic/store/cancel/${id}`), async () => {
    const answer = await askIsFavourite(id)
    return answer?.data === (on ? 'y' : 'n')
  })

// ---- Purchase requests ----

export interface Requests {
  list?: PurchaseRequest[]
  totalCount?: number
}
export const askRequests = (query: { page: number; order: number; code?: string; size: number }) =>
  server.get<Requests>('/anon/purchase/list', query)
/** Those of the company of who is signed in, the latest first. */
export const askOwnRequests = (query: { page: number; size: number }) =>
  server.get<Requests>('/purchase/company/list', query)
export const askRequest = (id: Id) => server.get<PurchaseRequest>(at`/anon/purchase/${id}`)
/** Counts a visit of it. */
export const visitRequest = (id: Id) => server.post(at`/anon/purchase/increase/hot/${id}`)

export const publishRequest = (request: NewRequest, earlier: PurchaseRequest[] | undefined) =>
  orAdded(server.post('/purchase/add', { ...request }), {
    alike: `request ${request.code} ${request.amount} ${request.desc}`,
    before: earlier,
    ask: () => rowsOf(askOwnRequests({ page: 1, size: 10 }), (data) => data?.list),
    isIt: ({ code, amount, desc }) =>
      code === request.code && String(amount) === String(request.amount) && desc === request.desc,
  })

// ---- Messages under a request ----

export const askMessages = (id: Id) => server.list<SellerMessage>(at`/anon/purchase/reply/list/${id}`)
/** What the publisher has replied to a message. */
export const askReplies = (id_message: Id) => server.list<BuyerReply>(at`/purchase/reply/bybuyer/${id_message}`)

export const leaveMessage = (
  id: Id,
  message: { content: string; id_company: number },
  before: SellerMessage[] | undefined,
) =>
  orAdded(server.post(at`/purchase/reply/${id}`, message), {
    alike: `message ${id} ${message.content}`,
    before,
    ask: () => askMessages(id),
    isIt: ({ content, id_company }) => content === message.content && Number(id_company) === message.id_company,
  })
export const reply = (id_message: Id, content: string, before: BuyerReply[] | undefined) =>
  orAdded(server.post(at`/purchase/buyer/reply/${id_message}`, { content }), {
    alike: `reply ${id_message} ${content}`,
    before,
    ask: () => askReplies(id_message),
    isIt: (one) => one.content === content,
  })

export const markMessageRead = (id_message: Id) => server.post(at`/purchase/read/reply/${id_message}`)
export const markReplyRead = (id_reply: Id) => server.post('/purchase/read/reply/bybuyer', [id_reply])

export const askReportTypes = () => server.list<ReportType>('/purchase/report/types')
export const reportMessage = (id_message: Id, type: number) =>
  server.post(at`/purchase/report/reply/${id_message}/${type}`)
