import { timestampToTime3 } from '../../common/time'
import { type ApiResponse, listOf } from '../../shell/server'
import type { PurchaseRequests } from '../api'

/** A purchase request: a buyer publishes which part he needs, and all sellers can see it. */
export interface PurchaseRequest {
  id: number
  /** User id of the publisher. `id_company`: id of his company, 0 if he has none. */
  uid: number
  id_company: number
  code: string
  id_category: number
  brand: string
  pack: string
  batch_no: string
  amount: string
  desc: string
  phone: string
  qq: string
  wechat: string
  day_valid: number
  /** Number of messages from sellers. */
  count_reply: number
  /** State of the review by the marketplace: 1 in review, 2 approved, -1 rejected. */
  state: 1 | 2 | -1
  ltm_create: number
}

/** A seller's message about a purchase request. `list`: the publisher's replies. */
export interface SellerMessage {
  id: number
  id_company: number
  content: string
  ltm_create: number
  list: BuyerReply[]
}

export interface BuyerReply {
  id: number
  content: string
  ltm_create: number
}

export interface ReportType {
  id: number
  type: string
}

/** A purchase request as its publisher fills it in. */
export type NewPurchaseRequest = Pick<
  PurchaseRequest,
  'code' | 'brand' | 'pack' | 'batch_no' | 'amount' | 'desc' | 'phone' | 'qq' | 'wechat' | 'day_valid'
> & { id_category: number | string }

export const PAGE_SIZE = 10

/** Converts the response with one page of purchase requests into the format for `usePagedList`. */
export async function toRequestsPage(page: number, asking: Promise<ApiResponse<PurchaseRequests> | undefined>) {
  const response = await asking
  if (response?.res !== 's') return response
  const { list, totalCount = 0 } = response.data ?? {}
  return { rows: listOf(list), last: page * PAGE_SIZE >= totalCount }
}

/** Returns a time as text, such as "2026-3-5 09:07". */
export const requestTimeText = (time: number): string => timestampToTime3(time).replace(/-0/g, '-')
