/** One part number that a seller offers from stock. */
export interface Listing {
  id: number
  id_company: number
  code_goods: string
  brand_goods: string
  package_goods: string
  /** When the goods were made: a year and week, or only a year. A final "+" means "or later": "2024+". */
  batch_no: string
  stock: number
  /** Pieces of the stock that are reserved for open orders. */
  stock_withhold: number
  min_buy: number
  desc_goods: string
  url_pic: string
  name_attachment: string
  url_file: string
  /** The listing's category: the `val_catelog` of each level, from the first to the last, joined by ":". */
  category_goods: string
  /** -1 rejected, 1 draft, 2 in review, 3 approved, 4 on sale, 5 withdrawn. */
  state_goods: -1 | 1 | 2 | 3 | 4 | 5
  ltm_create: number
  ltm_puton: number
  days_expire: number
}

/** A listing in search results, with data about its store. */
export interface Offer extends Listing {
  company_name: string
  level: number
  /** Whether the listing is in the top list: paid places above the other search results. */
  is_top?: boolean | number
  /** Kind of seller: 1 enterprise, 2 individual business, 0 without a certified company. Undefined until loaded. */
  org_type?: number
  logo_img?: string
}

/**
 * Unit prices for orders of at least `quantity` pieces: `price_cn` for the mainland, in 1/10,000 yuan, and `price_hk`
 * for Hong Kong, in 1/10,000 dollars. 0 means no price.
 */
export interface PriceTier {
  quantity: number
  price_cn: number
  price_hk: number
}

export interface DeliveryTime {
  id_goods: number
  /** Place of delivery: 1 mainland, 2 Hong Kong. */
  type_delivery: 1 | 2
  day_delivery: number
}

const LINK = /^(https?|ftp|file):\/\/[\w\-+&@#/%?=~|!:,.;]+[\w\-+&@#/%=~|]$/
/** Returns whether a listing's datasheet is a link. Otherwise the text is the name of an uploaded file. */
export const isUrl = (text: string): boolean => LINK.test(text)
/** Returns whether a text is an http(s) link. The app opens no other links, and accepts no others as a datasheet. */
export const isHttpUrl = (text: string): boolean => text.startsWith('http') && isUrl(text)
