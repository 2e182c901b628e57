/** One part number that a seller offers from stock. */
export interface Listing {
  id: number
  id_company: number
  code_goods: string
  brand_goods: string
  package_goods: string
  /** When it was made: a year and week, or a year, followed by "+". */
  batch_no: string
  stock: number
  /** The part of the stock that open orders hold back. */
  stock_withhold: number
  min_buy: number
  desc_goods: string
  url_pic: string
  name_attachment: string
  url_file: string
  /** Category values, level by level, joined by ":". */
  category_goods: string
  /** -1 rejected, 1 draft, 2 in review, 3 approved, 4 on sale, 5 withdrawn. */
  state_goods: -1 | 1 | 2 | 3 | 4 | 5
  ltm_create: number
  ltm_puton: number
  days_expire: number
}

/** A listing in a search answer, which tells about its store too. */
export interface Offer extends Listing {
  company_name: string
  level: number
  /** Placed above the others. */
  is_top?: boolean | number
  /** The kind of the seller's company, once it has been looked up. */
  org_type?: number
  logo_img?: string
}

/** A unit price from a quantity on, in 1/10,000 yuan (mainland) and 1/10,000 dollars (Hong Kong); 0 is none. */
export interface PriceTier {
  quantity: number
  price_cn: number
  price_hk: number
}

export interface DeliveryTime {
  id_goods: number
  /** 1 mainland, 2 Hong Kong. */
  type_delivery: 1 | 2
  day_delivery: number
}

const LINK = /^(https?|ftp|file):\/\/[\w\-+&@#/%?=~|!:,.;]+[\w\-+&@#/%=~|]$/
/** Whether what a listing has as its datasheet is a link. Otherwise it is the name of an uploaded file. */
export const isUrl = (text: string): boolean => LINK.test(text)
/** The links that the app opens, and that a listing can be given. */
export const isHttpUrl = (text: string): boolean => text.startsWith('http') && isUrl(text)
