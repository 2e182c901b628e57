import { timestampToTime3 } from '../../common/time'
import { type ApiResponse, listOf } from '../../shell/server'
import type { PurchaseRequests } from '../api'

/** What a buyer is looking for, published for every seller to read. */
export interface PurchaseRequest {
  id: number
  /** Who published it, and his company; 0 without one. */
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
  /** Messages of sellers. */
  count_reply: number
  /** 1 in review, 2 approved, -1 rejected. */
  state: 1 | 2 | -1
  ltm_create: number
}

/** A seller's message about a request, with the publisher's replies under it. */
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

/** As it is written by who publishes it. */
export type NewPurchaseRequest = Pick<
  PurchaseRequest,
  'code' | 'brand' | 'pack' | 'batch_no' | 'amount' | 'desc' | 'phone' | 'qq' | 'wechat' | 'day_valid'
> & { id_category: number | string }

export const PAGE_SIZE = 10

/** A page of a list of requests, for `usePagedList`. */
export async function toRequestsPage(page: number, asking: Promise<ApiResponse<PurchaseRequests> | undefined>) {
  const response = await asking
  if (response?.res !== 's') return response
  const { list, totalCount = 0 } = response.data ?? {}
  return { rows: listOf(list), last: page * PAGE_SIZE >= totalCount }
}

/** 2026-3-5 09:07 */
export const requestTimeText = (time: number): string => timestampToTime3(time).replace(/-0/g, '-')
