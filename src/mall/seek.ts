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
