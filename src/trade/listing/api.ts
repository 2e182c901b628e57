import { type RequestOptions, server, uri } from '../../shell/server'
import type { Category } from './category'
import type { DeliveryTime, Listing, PriceTier } from './listing'

// Requests about listings, shared by several feature folders. They only read data.

type Id = number | string

export const askListing = (id: Id, options?: RequestOptions) =>
  server.get<Listing>(uri`/anon/ic/goods/${id}`, {}, options)
export const askPriceTiers = (id: Id, options?: RequestOptions) =>
  server.list<PriceTier>(uri`/anon/ic/price/${id}`, {}, options)
export const askDeliveryTimes = (id: Id, options?: RequestOptions) =>
  server.list<DeliveryTime>(uri`/anon/ic/delivery/${id}`, {}, options)

/**
 * One page of search results, with the total numbers of pages and listings. `list` is an array of arrays, because the
 * server groups the listings; the app ignores the grouping.
 */
export interface FoundListings {
  list?: Listing[][]
  totalPage?: number
  totalCount?: number
}

/** Loads the categories of electronic components: one flat list of all three levels. */
export const askCategories = () => server.list<Category>('/anon/ic/categorys')
