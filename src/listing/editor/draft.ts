import { isUrl, type Listing } from '../../trade/listing/listing'

/** Values of the input fields in the listing editor. */
export interface ListingDraft {
  code_goods: string
  brand_goods: string
  package_goods: string
  batch_no: string
  /** Pieces in stock, as typed. `stock` and `min_buy` (minimum order quantity) are null if the text has no digits. */
  stock: string | null
  min_buy: string | null
  desc_goods: string
  link: string
}

export const emptyDraft = (): ListingDraft => ({
  code_goods: '',
  brand_goods: '',
  package_goods: '',
  batch_no: '',
  stock: '',
  min_buy: '',
  desc_goods: '',
  link: '',
})

export function draftOf(listing: Listing): ListingDraft {
  const text = (name: keyof Listing) => String(listing[name] ?? '')
  const count = (name: keyof Listing) => (Number(listing[name]) > 0 ? text(name) : '')
  return {
    code_goods: text('code_goods'),
    brand_goods: text('brand_goods'),
    package_goods: text('package_goods'),
    batch_no: text('batch_no'),
    stock: count('stock'),
    min_buy: count('min_buy'),
    desc_goods: text('desc_goods'),
    link: isUrl(text('name_attachment')) ? text('name_attachment') : '',
  }
}

/** Returns the name of the uploaded datasheet file, or "" if the listing has no datasheet or only a link to one. */
export const datasheetOf = ({ name_attachment }: Listing): string =>
  name_attachment && !isUrl(name_attachment) ? name_attachment : ''

/** Returns the record that is sent to save a listing: the loaded record with the values of the input fields. */
export function recordOf(listing: Listing, { link, stock, min_buy, ...texts }: ListingDraft) {
  const file = datasheetOf(listing)
  const count = (text: string | null) => (text ? Number(text) : text)
  return {
    ...listing,
    ...texts,
    stock: count(stock),
    min_buy: count(min_buy),
    name_attachment: link || file,
    temp_attachment: link ? '' : file,
  }
}
export type ListingRecord = ReturnType<typeof recordOf>

const REVIEWED = ['code_goods', 'brand_goods', 'package_goods', 'batch_no', 'desc_goods', 'name_attachment'] as const

/** Returns whether two versions of a listing differ in texts that the marketplace reviews. */
export const differsForReviewer = (one: ListingRecord, other: ListingRecord): boolean =>
  REVIEWED.some((name) => (one[name] ?? '') !== (other[name] ?? ''))
