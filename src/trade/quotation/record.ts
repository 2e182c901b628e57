/** A value that the servers send either as a number or as text, such as a quantity. Ids don't vary like this. */
export type NumberOrText = number | string

/** One part number of an enquiry. */
export interface EnquiryLine {
  id: number
  code: string
  brand: string
  goods_package: string
  batch_no: string
  /** Wanted quantity, in pieces. */
  count: NumberOrText
  /** Day by which the buyer wants the goods. */
  ltm_delivery: number
  /** 0: the part number that the buyer wants. 1: a replacement that he would accept. */
  flag_replace: number
}

export interface Enquiry {
  id: number
  /** User id of the buyer. */
  uid: number
  /** The main part number comes first in lists of enquiries, but last when a single enquiry is loaded. */
  details: EnquiryLine[]
  desc_goods: string
  /** Code of the region to which the goods should be delivered. */
  id_division: string
  /** 1: the buyer wants a tax invoice. */
  has_tax: number
  ltm_create: number
  ltm_expired: number
  /** 1: all stores that got the enquiry see the buyer's name and phone. Else only those that have quoted see them. */
  is_showip: number
  /** Place from which the enquiry was sent, as text. */
  ip?: string
}

export interface SentEnquiry extends Enquiry {
  count_quotation: number
  has_new_quo: boolean
}

export interface ReceivedEnquiry extends Enquiry {
  /** 1: the store has seen the enquiry. */
  flag_read: number
  /** Kind of the buyer: 1 a factory, 2 a trader. */
  type_buyer?: number
}

/** The unit price, in 1/10,000 yuan, for quantities from `min_qty` up to and including `max_qty`. */
export interface QuotationTier {
  min_qty: NumberOrText
  max_qty: NumberOrText
  price: number
}

/** A store's quotation for one line of an enquiry. It offers goods from one of the store's listings. */
export interface Quotation {
  id: number
  id_company: number
  /** The user who wrote the quotation. */
  uid: number
  id_enquiry_detail: number
  id_goods: number
  code: string
  brand: string
  goods_package: string
  batch_no: string
  day_delivery: NumberOrText
  /** 2: quantities are in thousands of pieces, and prices are per thousand. Else both refer to single pieces. */
  qty_unit: NumberOrText
  min_unit: NumberOrText
  min_buy: NumberOrText
  list: QuotationTier[]
  /** The unit price that summaries show in place of the tiers, in 1/10,000 yuan. */
  price: number
  /** Order total in yuan below which the buyer pays for shipping. 0: shipping is always free. */
  limit_freepost: NumberOrText
  desc_goods: string
  /** Always 0. The listing's stock says how much can be ordered. */
  stock: number
  ltm_expired: number
  /** 1: the store has withdrawn the quotation. */
  flag_recall: number
  /** Region and tax flag, copied from the enquiry. */
  id_division: string
  has_tax: number
}

/** The price negotiation of one order: the buyer's counter-offer and the seller's changes. Prices are in 1/10,000 yuan. */
export interface Bargain {
  price: number
  qty: number
  /** Price and quantity of the buyer's counter-offer, each 0 if the quotation already offered it. */
  b_price: number
  b_qty: number
  /** Price and quantity that the seller set when he agreed, each 0 if he left it unchanged. */
  s_price: number
  s_qty: number
}
