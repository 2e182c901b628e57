import { verifyIfLost } from '../shell/lost_responses'
import { type ApiResponse, server, uri } from '../shell/server'
import type { Order } from '../trade/order/record'
import type { Notice } from './notices/notice'

// What is new to somebody, what waits for him, what he follows, and what he writes to the platform. `ask…` only reads;
// everything else changes something.

const count = async (path: string): Promise<ApiResponse<number> | undefined> => {
  const response = await server.get<number | string>(path)
  return response && { ...response, data: Number(response.data) || 0 }
}

// ---- What is new ----

export const askNewEnquiryCount = () => count('/enquiry/count/new')
export const askNewQuotationCount = () => count('/get/quotation/count/new')
/** Answers to the user's own purchase requests. */
export async function askNewReplyCount(): Promise<ApiResponse<number> | undefined> {
  const response = await server.list('/purchase/reply/unread/list')
  return response && { ...response, data: response.data?.length ?? 0 }
}

export const askNewNoticeCount = () => count('/biz/msg/count')
export const askNotices = (state: Notice['state_msg']) => server.list<Notice>('/biz/msg/by/state', { state })
/** Marked twice, it is read all the same. */
export const markRead = (id: Notice['id']) =>
  verifyIfLost(server.post(uri`/biz/msg/read/${id}`), async () =>
    (await askNotices(2))?.data?.some((notice) => notice.id === id),
  )
/** The order of a message, on whichever side its reader stands. */
export const askOrderOfNotice = (id: Notice['id_ref']) => server.get<Order>(uri`/icorder/${id}`)

// ---- What waits ----

export const askDraftLotCount = () => count('/goods/draft/count')
export const askLotsOnSaleCount = () => count('/saler/uncomplete/order/count')
export const askBoughtLotCount = () => count('/buyers/uncomplete/order/count')
export const askUnpaidServiceCount = () => count('/serv/order/count/unpay')
export const askMatchedOrderCount = () => count('/icorder/count/matched')

/** Some lists are not for everybody in a company: whether he may see one. */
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

// ---- What he follows and writes ----

/** Goods, each by its number alone. */
export const askFollowedListings = (pageIndex: number, pageSize: number) =>
  server.get<{ list?: { id_goods: number }[]; totalPage?: number }>('/ic/store/list', { pageIndex, pageSize })

export const sendFeedback = (picture: File, words: Record<string, string>) =>
  server.upload('/feedback/submit', 'imgs', picture, words)
