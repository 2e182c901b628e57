import { verifyIfLost } from '../shell/lost_responses'
import { type ApiResponse, server, uri } from '../shell/server'
import type { Order } from '../trade/order/record'
import type { Notice } from './notices/notice'

// Requests for the user's notices, to-dos, followed listings and feedback. Exported functions named `ask…` only load
// data. The other exported functions change data on the server.

const loadCount = async (path: string): Promise<ApiResponse<number> | undefined> => {
  const response = await server.get<number | string>(path)
  return response && { ...response, data: Number(response.data) || 0 }
}

// ---- Notices, and numbers of unread enquiries, quotations and replies ----

export const askNewEnquiryCount = () => loadCount('/enquiry/count/new')
export const askNewQuotationCount = () => loadCount('/get/quotation/count/new')
/** Loads the unread replies to the user's purchase requests, and returns how many there are. */
export async function askNewReplyCount(): Promise<ApiResponse<number> | undefined> {
  const response = await server.list('/purchase/reply/unread/list')
  return response && { ...response, data: response.data?.length ?? 0 }
}

export const askNewNoticeCount = () => loadCount('/biz/msg/count')
export const askNotices = (state: Notice['state_msg']) => server.list<Notice>('/biz/msg/by/state', { state })
/** Marks a notice as read. If the response is lost, checks whether the server now lists the notice as read. */
export const markRead = (id: Notice['id']) =>
  verifyIfLost(server.post(uri`/biz/msg/read/${id}`), async () =>
    (await askNotices(2))?.data?.some((notice) => notice.id === id),
  )
/** Loads the order that a notice is about. The user can be the buyer or the seller of this order. */
export const askOrderOfNotice = (id: Notice['id_ref']) => server.get<Order>(uri`/icorder/${id}`)

// ---- To-dos ----

export const askDraftLotCount = () => loadCount('/goods/draft/count')
export const askLotsOnSaleCount = () => loadCount('/saler/uncomplete/order/count')
export const askBoughtLotCount = () => loadCount('/buyers/uncomplete/order/count')
export const askUnpaidServiceCount = () => loadCount('/serv/order/count/unpay')
export const askMatchedOrderCount = () => loadCount('/icorder/count/matched')

/** Asks the server whether the user may open one of the `LISTS`. If not, the response has a `response_status`. */
export const askMayOpenList = (list: keyof typeof LISTS) => server.get(LISTS[list])
const LISTS = {
  lots: '/goods/list',
  soldLots: '/saler/order/list',
  boughtLots: '/buyers/list',
  services: '/serv/order/index',
  listings: '/ic/list',
  orders: '/icorder/index',
}
export type GuardedList = keyof typeof LISTS

// ---- Followed listings, and feedback ----

/** Loads one page of the listings that the user follows. The server sends only the ids of the listings. */
export const askFollowedListings = (pageIndex: number, pageSize: number) =>
  server.get<{ list?: { id_goods: number }[]; totalPage?: number }>('/ic/store/list', { pageIndex, pageSize })

export const sendFeedback = (picture: File, words: Record<string, string>) =>
  server.upload('/feedback/submit', 'imgs', picture, words)
