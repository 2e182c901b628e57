import { settings } from '../settings'
import { extractRows, verifyAddedIfLost, verifyIfLost } from '../shell/lost_responses'
import { server, uri } from '../shell/server'
import type { Offer } from '../trade/listing/listing'
import { NO_SESSION } from '../trade/store/api'
import type { Store } from '../trade/store/store'
import type {
  BuyerReply,
  NewPurchaseRequest,
  PurchaseRequest,
  ReportType,
  SellerMessage,
} from './seeking/purchase_request'

// Requests about offers and purchase requests. Functions named `ask…` only read; the others change data.

type Id = number | string

// ---- The mall's start screen ----

/** Loads a text file with the listings that the mall shows first. `readDesignated` parses the text. */
export const askDesignatedGoods = () => server.text(settings.designatedGoods)
/** Loads a text file with the recommended stores. `readRecommended` parses the text. */
export const askRecommendedStores = () => server.text(settings.recommendedStores)
/**
 * Loads further offers for the start screen, the best first. `ids` mixes the ids of the listings that the mall shows
 * first with the company ids of the recommended stores.
 */
export const askHotOffers = (ids: Id[]) => server.post<Offer[]>('/anon/ic/query/by/norecom', ids)

// ---- Searching ----

export interface FoundOffers {
  /** The offers, grouped by store: one inner list for each store. */
  list?: Offer[][]
  /** Offers to show above all others. The server sends the same offers with each page of the results. */
  topids?: Offer[]
}
export const askOffers = (query: { code: string; page_no: number; page_size: number; validCode: string }) =>
  server.post<FoundOffers>('/anon/ic/query/pc', query)

/**
 * Loads the stores that buyers find under a category, because they have paid for the category's label. A store with
 * several labels may appear several times.
 */
export const askLabelledStores = (id_category: string) =>
  server.list<Pick<Store, 'id_company' | 'name'>>(uri`/anon/shoplabel/shops/${id_category}`, {}, NO_SESSION)

/** Tells the marketplace that the user needs a part that no store offers. */
export const sendPurchaseNeed = (words: Record<string, string>) => server.post('/icquerys/add', words)

// ---- Favourites ----

export const askIsFavourite = (id: Id) => server.get<'y' | 'n'>(uri`/ic/store/check/${id}`)
export const setFavourite = (id: Id, on: boolean) =>
  verifyIfLost(server.post(on ? uri`/ic/store/${id}` : uri`/ic/store/cancel/${id}`), async () => {
    const response = await askIsFavourite(id)
    return response?.data === (on ? 'y' : 'n')
  })

// ---- Purchase requests ----

export interface PurchaseRequests {
  list?: PurchaseRequest[]
  totalCount?: number
}
export const askPurchaseRequests = (query: { page: number; order: number; code?: string; size: number }) =>
  server.get<PurchaseRequests>('/anon/purchase/list', query)
/** Loads the purchase requests of the user's company, the latest first. */
export const askOwnPurchaseRequests = (query: { page: number; size: number }) =>
  server.get<PurchaseRequests>('/purchase/company/list', query)
export const askPurchaseRequest = (id: Id) => server.get<PurchaseRequest>(uri`/anon/purchase/${id}`)
/** Tells the server that a user has opened a purchase request. The number of visits is used to sort by popularity. */
export const countRequestVisit = (id: Id) => server.post(uri`/anon/purchase/increase/hot/${id}`)

export const publishPurchaseRequest = (request: NewPurchaseRequest, requestsBefore: PurchaseRequest[] | undefined) =>
  verifyAddedIfLost(server.post('/purchase/add', { ...request }), {
    duplicateKey: `request ${request.code} ${request.amount} ${request.desc}`,
    rowsBefore: requestsBefore,
    ask: () => extractRows(askOwnPurchaseRequests({ page: 1, size: 10 }), (data) => data?.list),
    matches: ({ code, amount, desc }) =>
      code === request.code && String(amount) === String(request.amount) && desc === request.desc,
  })

// ---- Sellers' messages about a purchase request ----

export const askMessages = (id: Id) => server.list<SellerMessage>(uri`/anon/purchase/reply/list/${id}`)
/** Loads the replies to a seller's message. Only the publisher of the purchase request can reply. */
export const askReplies = (id_message: Id) => server.list<BuyerReply>(uri`/purchase/reply/bybuyer/${id_message}`)

export const leaveMessage = (
  id: Id,
  message: { content: string; id_company: number },
  rowsBefore: SellerMessage[] | undefined,
) =>
  verifyAddedIfLost(server.post(uri`/purchase/reply/${id}`, message), {
    duplicateKey: `message ${id} ${message.content}`,
    rowsBefore,
    ask: () => askMessages(id),
    matches: ({ content, id_company }) => content === message.content && Number(id_company) === message.id_company,
  })
export const replyToMessage = (id_message: Id, content: string, rowsBefore: BuyerReply[] | undefined) =>
  verifyAddedIfLost(server.post(uri`/purchase/buyer/reply/${id_message}`, { content }), {
    duplicateKey: `reply ${id_message} ${content}`,
    rowsBefore,
    ask: () => askReplies(id_message),
    matches: (one) => one.content === content,
  })

export const markMessageRead = (id_message: Id) => server.post(uri`/purchase/read/reply/${id_message}`)
export const markReplyRead = (id_reply: Id) => server.post('/purchase/read/reply/bybuyer', [id_reply])

export const askReportTypes = () => server.list<ReportType>('/purchase/report/types')
export const reportMessage = (id_message: Id, type: number) =>
  server.post(uri`/purchase/report/reply/${id_message}/${type}`)
