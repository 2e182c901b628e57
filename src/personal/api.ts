import { orArrived } from '../shell/changes'
import { type Answer, at, server } from '../shell/server'
import type { Order } from '../trade/order/record'
import type { Notice } from './notices/notice'

// What is new to somebody, what waits for him, what he follows, and what he writes to the platform. `ask…` only reads;
// everything else changes something.

const count = async (path: string): Promise<Answer<number> | undefined> => {
  const answer = await server.get<number | string>(path)
  return answer && { ...answer, data: Number(answer.data) || 0 }
}

// ---- What is new ----

export const askNewEnquiries = () => count('/enquiry/count/new')
export const askNewQuotations = () => count('/get/quotation/count/new')
/** Answers to the user's own purchase requests. */
export async function askNewReplies(): Promise<Answer<number> | undefined> {
  const answer = await server.list('/purchase/reply/unread/list')
  return answer && { ...answer, data: answer.data?.length ?? 0 }
}

export const askNewMessages = () => count('/biz/msg/count')
export const askMessages = (state: Notice['state_msg']) => server.list<Notice>('/biz/msg/by/state', { state })
/** Marked twice, it is read all the same. */
export const markRead = (id: Notice['id']) =>
  orArrived(server.post(at`/biz/msg/read/${id}`), async () =>
    (await askMessages(2))?.data?.some((notice) => notice.id === id),
  )
/** The order of a message, on whichever side its reader stands. */
export const askOrderOf = (id: Notice['id_ref']) => server.get<Order>(at`/icorder/${id}`)

// ---- What waits ----

export const askDraftLots = () => count('/goods/draft/count')
export const askLotsOnSale = () => count('/saler/uncomplete/order/count')
export const askLotsBought = () => count('/buyers/uncomplete/order/count')
export const askUnpaidServices = () => count('/serv/order/count/unpay')
export const askOrdersToMatch = () => count('/icorder/count/matched')

/** Some lists are not for everybody in a company: whether he may see one. */
export const askWhetherOpen = (list: keyof typeof LISTS) => server.get(LISTS[list])
const LISTS = {
  lots: '/goods/list',
  soldLots: '/saler/order/list',
  boughtLots: '/buyers/list',
  services: '/serv/order/index',
  listings: '/ic/list',
  orders: '/icorder/index',
}
export type Guarded = keyof typeof LISTS

// ---- What he follows and writes ----

/** Goods, each by its number alone. */
export const askFollowedListings = (pageIndex: number, pageSize: number) =>
  server.get<{ list?: { id_goods: number }[]; totalPage?: number }>('/ic/store/list', { pageIndex, pageSize })

export const sendFeedback = (picture: File, words: Record<string, string>) =>
  server.upload('/feedback/submit', 'imgs', picture, words)
