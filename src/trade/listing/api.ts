import { type RequestOptions, server, uri } from '../../shell/server'
import type { Category } from './category'
import type { DeliveryTime, Listing, PriceTier } from './listing'

// What several rooms ask about listings. `ask…` only reads; everything else changes something.

type Id = number | string

export const askListing = (id: Id, options?: RequestOptions) =>
  server.get<Listing>(uri`/anon/ic/goods/${id}`, {}, options)
export const askPriceTiers = (id: Id, options?: RequestOptions) =>
  server.list<PriceTier>(uri`/anon/ic/price/${id}`, {}, options)
export const askDeliveryTimes = (id: Id, options?: RequestOptions) =>
  server.list<DeliveryTime>(uri`/anon/ic/delivery/${id}`, {}, options)

/** Listings in groups, and how many there are in all. */
export interface FoundListings {
  list?: Listing[][]
  totalPage?: number
  totalCount?: number
}

/** Of electronic components, in three levels. */
export const askCategories = () => server.list<Category>('/anon/ic/categorys')
