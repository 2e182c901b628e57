import { at, type Options, server } from '../../shell/server'
import type { Category } from './category'
import type { Delivery, Listing, PriceTier } from './listing'

// What several rooms ask about listings. `ask…` only reads; everything else changes something.

type Id = number | string

export const askListing = (id: Id, options?: Options) => server.get<Listing>(at`/anon/ic/goods/${id}`, {}, options)
export const askPrices = (id: Id, options?: Options) => server.list<PriceTier>(at`/anon/ic/price/${id}`, {}, options)
export const askDelivery = (id: Id, options?: Options) =>
  server.list<Delivery>(at`/anon/ic/delivery/${id}`, {}, options)

/** Listings in groups, and how many there are in all. */
export interface Found {
  list?: Listing[][]
  totalPage?: number
  totalCount?: number
}

/** Of electronic components, in three levels. */
export const askCategories = () => server.list<Category>('/anon/ic/categorys')
