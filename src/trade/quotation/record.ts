/** A value that the servers send sometimes as a number and sometimes as text, such as a quantity. Not used for ids. */
export type NumberOrText = number | string

/** One line of an enquiry: a part number that the buyer wants, or a replacement for it. */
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
  /**
   * The wanted part number and its replacements. In lists of enquiries, the wanted one comes first; in a single
   * enquiry, last.
   */
  details: EnquiryLine[]
  desc_goods: string
  /** Code of the region to which the goods should be delivered. */
  id_division: string
  /** 1: the buyer wants a tax invoice. */
  has_tax: number
  ltm_create: number
  ltm_expired: number
  /** 1: all stores that get the enquiry see the buyer's phone number. Otherwise, only stores that quote can see it. */
  is_showip: number
  /** Name of the place from which the enquiry was sent, such as "广东深圳"; not an IP address. */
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
  /** 2: quantities are in thousands of pieces, and prices are per thousand. Otherwise, both refer to single pieces. */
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

/**
 * The price negotiation of one order: the buyer's counter-offer (`price`, `qty`) and the seller's changes. Prices are
 * in 1/10,000 yuan.
 */
export interface Bargain {
  price: number
  qty: number
  /** Price and quantity that the buyer asked for in place of the quoted ones. 0: he left the value as quoted. */
  b_price: number
  b_qty: number
  /** Price and quantity that the seller changed when he accepted the counter-offer. 0: he left the value as it was. */
  s_price: number
  s_qty: number
}
