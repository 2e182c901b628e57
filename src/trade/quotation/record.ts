/** Quantities and the bounds of tiers come as numbers or as text. Ids never change their type. */
export type NumberOrText = number | string

/** One part number of an enquiry. */
export interface EnquiryLine {
  id: number
  code: string
  brand: string
  goods_package: string
  batch_no: string
  /** In pieces. */
  count: NumberOrText
  /** The day by which the goods are wanted. */
  ltm_delivery: number
  /** 0 the main part number, 1 one that may replace it. */
  flag_replace: number
}

export interface Enquiry {
  id: number
  /** The buyer. */
  uid: number
  /** The main part number first in lists, and last where an enquiry is asked for by itself. */
  details: EnquiryLine[]
  desc_goods: string
  /** Where the goods are wanted. */
  id_division: string
  /** 1: with a tax invoice. */
  has_tax: number
  ltm_create: number
  ltm_expired: number
  /** 1: every store asked sees who asks; else only those that have quoted. */
  is_showip: number
  /** Where the enquiry came from, in words. */
  ip?: string
}

/** An enquiry in the list of who sent it. */
export interface SentEnquiry extends Enquiry {
  count_quotation: number
  has_new_quo: boolean
}

/** An enquiry in the inbox of a store. */
export interface ReceivedEnquiry extends Enquiry {
  /** Whether somebody there has seen it. */
  flag_read: number
  /** 1 a factory, 2 a trader. */
  type_buyer?: number
}

/** A unit price in 1/10,000 yuan between two quantities, both included. */
export interface QuotationTier {
  min_qty: NumberOrText
  max_qty: NumberOrText
  price: number
}

/** A store's answer to one line of an enquiry, bound to one of its listings. */
export interface Quotation {
  id: number
  id_company: number
  /** Who wrote it. */
  uid: number
  id_enquiry_detail: number
  id_goods: number
  code: string
  brand: string
  goods_package: string
  batch_no: string
  day_delivery: NumberOrText
  /** 2: quantities count, and prices are for, a thousand pieces. */
  qty_unit: NumberOrText
  min_unit: NumberOrText
  min_buy: NumberOrText
  list: QuotationTier[]
  /** The price that stands for all of them, in 1/10,000 yuan. */
  price: number
  /** In yuan: orders below it pay for their freight. 0: none does. */
  limit_freepost: NumberOrText
  desc_goods: string
  /** Nothing here: what can be ordered is the listing's stock. */
  stock: number
  ltm_expired: number
  /** 1: the store has taken it back. */
  flag_recall: number
  /** Both as the enquiry has them. */
  id_division: string
  has_tax: number
}

/** What buyer and seller have proposed to each other for one order. Prices are in 1/10,000 yuan. */
export interface Bargain {
  price: number
  qty: number
  /** What of the buyer's proposal lies outside of the quotation, else 0. */
  b_price: number
  b_qty: number
  /** What the seller changed when he agreed, else 0. */
  s_price: number
  s_qty: number
}
