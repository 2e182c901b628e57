import { settings } from '../settings'
import {
  mapIfSuccess,
  NOT_APPLIED,
  NOT_APPLIED_RESPONSE,
  verifyAddedIfLost,
  verifyIfLost,
} from '../shell/lost_responses'
import { type ApiResponse, createClient, fileHost, listOf, retryOnce, server, uri } from '../shell/server'
import { askOwnCompany, NOT_KNOWN } from '../shell/signed_in_user'
import { askDeliveryTimes, askListing, askPriceTiers, type FoundListings } from '../trade/listing/api'
import type { DeliveryTime, Listing, PriceTier } from '../trade/listing/listing'
import { askStoreLabels, NO_SESSION } from '../trade/store/api'
import { askRefreshPayments } from '../wallet/api'
import { isDraft, isInReview, isOnSale, isWithdrawn, stateCode } from './own/states'
import type { TopListEntry, Winner } from './places/top_list'

// Requests about a company's own listings, their paid promotion, and stores. Functions named `ask…` only read data.

type Id = number | string

/** Which page of a list to load. `page_no` starts at 1. */
export interface Page {
  page_no: number
  page_size: number
}
export interface PagedResponse<Row> {
  list?: Row[]
  totalPage?: number
}

/**
 * Makes the check that `verifyIfLost` runs if the response to a change is lost: it reloads the listing, and returns it
 * if `isApplied` finds the change in it.
 */
const makeListingCheck = (id: Id, isApplied: (listing: Listing) => boolean) => async () => {
  const { data } = (await askListing(id)) ?? {}
  return !!data && isApplied(data) && data
}

// ---- Creating and editing a listing ----

/** Loads a page of the company's own listings. `state_goods`: code of the state that they must have, or "0" for all. */
export const askListings = (state_goods: string, page: Page) =>
  server.post<PagedResponse<Listing>>('/ic/page/query', { code: '', state_goods, flag_refresh: 0, ...page })

/**
 * Creates a listing as a draft. If the response is lost, the request counts as successful if the server has an unedited
 * draft with this part number and brand.
 */
export const createListing = (named: Pick<Listing, 'code_goods' | 'brand_goods'>) =>
  verifyIfLost(server.post<Pick<Listing, 'id'>>('/ic/create', { ...named, min_buy: 1 }), async () => {
    const drafts = await askListings(String(stateCode('draft')), { page_no: 1, page_size: 10 })
    const isUnedited = (draft: Listing) =>
      !draft.package_goods && !draft.batch_no && !Number(draft.stock) && !draft.desc_goods
    const created = listOf(drafts?.data?.list).find(
      (draft) => draft.code_goods === named.code_goods && draft.brand_goods === named.brand_goods && isUnedited(draft),
    )
    return created ?? (drafts?.data?.list && NOT_APPLIED)
  })

/**
 * Returns whether a stored record has the sent values in the fields `names`. The comparison is loose: 5 equals "5", and
 * 0, "" and missing values are equal.
 */
const haveSameFields = <Row extends object>(
  stored: Row,
  sent: { [Name in keyof Row]?: unknown },
  names: (keyof Row)[],
) => names.every((name) => String(stored[name] || '') === String(sent[name] || ''))
const haveSameRows = <Row extends object>(stored: Row[] | undefined, sent: Row[], names: (keyof Row)[]) =>
  stored?.length === sent.length && stored.every((row, n) => haveSameFields(row, sent[n]!, names))

const TEXTS = ['code_goods', 'brand_goods', 'package_goods', 'batch_no', 'desc_goods', 'name_attachment'] as const

/**
 * Saves a listing. The server expects the whole record. If the change needs a new review, the server turns a listing
 * that is in review or approved back into a draft.
 */
export const updateListing = (record: { id: Listing['id'] } & { [Name in keyof Listing]?: unknown }) =>
  verifyIfLost(
    server.post<Pick<Listing, 'state_goods'>>('/ic/update', record),
    makeListingCheck(record.id, (stored) => haveSameFields(stored, record, [...TEXTS, 'stock', 'min_buy'])),
  )
export const updateDelivery = (id: Id, entries: DeliveryTime[]) =>
  verifyIfLost(server.post(uri`/ic/update/delivery/${id}`, entries), async () =>
    haveSameRows((await askDeliveryTimes(id))?.data, entries, ['type_delivery', 'day_delivery']),
  )
export const updatePrices = (id: Id, tiers: PriceTier[]) =>
  verifyIfLost(server.post(uri`/ic/update/prices/${id}`, tiers), async () =>
    haveSameRows((await askPriceTiers(id))?.data, tiers, ['quantity', 'price_cn', 'price_hk']),
  )
/** Replaces a listing's picture. If the response is lost, a changed picture URL proves that the upload has worked. */
export async function uploadListingPicture(id: Id, picture: File) {
  const before = await retryOnce(() => askListing(id))
  if (!before) return NOT_APPLIED_RESPONSE
  return verifyIfLost(
    server.upload(uri`/ic/pic/${id}`, 'goods_img', picture),
    async (former) => {
      const now = former === undefined ? undefined : await askListing(id)
      return mapIfSuccess(now, (listing) => !!listing?.url_pic && listing.url_pic !== former && listing)
    },
    mapIfSuccess(before, (listing) => listing?.url_pic ?? ''),
  )
}
export const deleteListingPicture = (id: Id) =>
  verifyIfLost(
    server.post(uri`/ic/delpic/${id}`),
    makeListingCheck(id, ({ url_pic }) => !url_pic),
  )
export const deleteDatasheet = (id: Id) =>
  verifyIfLost(
    server.post(uri`/ic/delattachment/${id}`),
    makeListingCheck(id, ({ name_attachment }) => !name_attachment),
  )

// ---- Changing the state of a listing ----

type ListingResponse = Promise<ApiResponse<Listing> | undefined>

/**
 * Submits a listing for review. `before`: the listing's state before this request. If the response is lost, the request
 * counts as successful if the state is no longer `before`. It may even be "approved", if the review is already over.
 */
export const submitListing = (id: Id, before: Listing['state_goods'] | undefined): ListingResponse =>
  verifyIfLost(server.post<Listing>(uri`/ic/submit/audit/${id}`), async () => {
    const listing = (await askListing(id))?.data
    const isSubmitted = !!listing && (isInReview(listing) || (!!before && listing.state_goods !== before))
    return isSubmitted ? listing : listing && before && NOT_APPLIED
  })
export const withdrawFromReview = (id: Id): ListingResponse =>
  verifyIfLost(server.post<Listing>(uri`/ic/remoke/audit/${id}`), makeListingCheck(id, isDraft))
export const putOnSale = (id: Id): ListingResponse =>
  verifyIfLost(server.post<Listing>(uri`/ic/puton/${id}`), makeListingCheck(id, isOnSale))
export const withdrawListing = (id: Id): ListingResponse =>
  verifyIfLost(server.post<Listing>(uri`/ic/withdraw/${id}`), makeListingCheck(id, isWithdrawn))
export const deleteListing = (id: Id): ListingResponse =>
  verifyIfLost(server.post<Listing>(uri`/ic/delete/draft/${id}`), async () => {
    const response = await askListing(id)
    return !!response && !response.data && ({ id } as Listing)
  })

// ---- Refreshing listings: the company pays to move them up in the search results ----

/**
 * Loads the company's listings on sale. `flag_refresh`: 1 for listings on the refresh list, where the company collects
 * listings to move up in the search results; 0 for listings that aren't on it; undefined for all.
 */
export const askOnSale = (query: { flag_refresh?: 0 | 1; code: string; state_goods?: 4 }, page: Page) =>
  server.post<PagedResponse<Listing>>('/ic/refresh/page', { ...query, ...page })

type Named = Pick<Listing, 'id' | 'code_goods'>
const FIRST_100: Page = { page_no: 1, page_size: 100 }

/**
 * Returns a check for `verifyIfLost`: whether listings are now on a list (`wanted` true), or no longer on it (false). The
 * check looks only for the first listing, because one request adds or removes all of them.
 */
const makeOnListCheck =
  (
    [first]: Named[],
    wanted: boolean,
    ask: (code: string) => Promise<ApiResponse<PagedResponse<{ id: Listing['id'] }>> | undefined>,
  ) =>
  async () => {
    const response = first && (await ask(first.code_goods))
    return response?.res === 's' && listOf(response.data?.list).some(({ id }) => id === first!.id) === wanted
  }
const searchRefreshList = (code: string) => askOnSale({ flag_refresh: 1, code }, FIRST_100)
const idsOf = (listings: Named[]) => listings.map(({ id }) => id)

export const addToRefreshList = (listings: Named[]) =>
  verifyIfLost(server.post('/ic/refresh/add', idsOf(listings)), makeOnListCheck(listings, true, searchRefreshList))
export const removeFromRefreshList = (listings: Named[]) =>
  verifyIfLost(server.post('/ic/refresh/del', idsOf(listings)), makeOnListCheck(listings, false, searchRefreshList))
/**
 * Pays to move listings up in the search results. `sum`: the price in 1/1,000 yuan. `confirmResend` asks the user
 * whether to pay again if the result of an earlier payment is unknown.
 */
export const payForRefresh = (listings: Named[], sum: number, confirmResend: () => Promise<boolean>) =>
  verifyAddedIfLost(
    server.post('/ic/refresh/pay/fresh?is_all=0', idsOf(listings)),
    { duplicateKey: `refresh ${sum}`, ask: askRefreshPayments, matches: ({ money }) => Number(money) === sum },
    { confirmResend },
  )

// ---- Top list: daily bids for the five places above the search results of a part number ----

/** A listing for which the company wants a top place. `id` repeats `id_goods`, because lists identify rows by `id`. */
export type TopListRecord = TopListEntry & { id: Listing['id'] }

/**
 * Loads the listings for which the company wants a top place, with today's bids of all companies for these places.
 * `code`: part number, or "" for all.
 */
export async function askTopList(
  code: string,
  page: Page,
): Promise<ApiResponse<PagedResponse<TopListRecord>> | undefined> {
  const response = await server.get<PagedResponse<TopListEntry>>('/topic/topicpage', { ...page, code })
  const list = listOf(response?.data?.list).map((entry) => ({ ...entry, id: entry.id_goods }))
  return response && { ...response, data: response.data && { ...response.data, list } }
}
const searchTopList = (code: string) => askTopList(code, FIRST_100)

export const addToTopList = (listings: Named[]) =>
  verifyIfLost(server.post('/topic/addtolist', idsOf(listings)), makeOnListCheck(listings, true, searchTopList))
export const removeFromTopList = (listings: Named[]) =>
  verifyIfLost(server.post('/topic/delfromlist', idsOf(listings)), makeOnListCheck(listings, false, searchTopList))

/** Bids for a place at the top of the search results. `price_offer`: the bid in 1/1,000 yuan. */
export const placeBid = ({ id_goods, code_goods }: TopListEntry, price_offer: number) =>
  verifyIfLost(server.post('/topic/offer', { id_goods, price_offer }), async () => {
    const own = (await searchTopList(code_goods))?.data?.list?.find(({ id }) => id === id_goods)?.selfOffer
    return Number(own?.price_offer) === price_offer
  })

/** Loads yesterday's winning bids: their listings are at the top of the search results today. */
export const askWinners = () => server.list<Winner>('/topic/top/today')

// ---- Store labels: a store buys the label of a category, so that the search by this category shows the store ----

/** Loads what a store pays per year for the label of a category, in 1/1,000 yuan. */
export const askLabelPrice = (id_category: string) => server.get<number>(uri`/shoplabel/price/${id_category}`)

/** Loads whether the company's store has already bought the label (a paid tag) of a category: `data` is true or false. */
export async function askHasLabel(id_category: string): Promise<ApiResponse<boolean> | undefined> {
  const company = await askOwnCompany()
  if (company === NOT_KNOWN) return undefined
  if (!company) return { res: 's', data: false }
  const response = await askStoreLabels(company.company_id)
  return (
    response && { ...response, data: !!response.data?.some(({ id_catelog }) => String(id_catelog) === id_category) }
  )
}

/**
 * Orders a store label: a paid tag that makes the search by category show the store. Lost responses need no check,
 * because an order that is never paid has no effect.
 */
export async function orderStoreLabel(id_category: string): Promise<ApiResponse<{ id: number }> | undefined> {
  const added = await server.post<{ id_label: number }>('/shoplabel/add', { id_category })
  if (added?.res !== 's') return added && { ...added, data: undefined }
  return server.post<{ id: number }>(uri`/shoplabel/create/order/${added.data?.id_label ?? ''}`)
}
export const payStoreLabel = (order: number, id_category: string, confirmResend: () => Promise<boolean>) =>
  verifyIfLost(
    server.post(uri`/shoplabel/pay/${order}/byBalance`),
    async () => mapIfSuccess(await askHasLabel(id_category), (held) => held),
    undefined,
    { changeKey: `label ${id_category}`, confirmResend },
  )

// ---- Goods in a store ----

export interface StoreGoods {
  rows: Listing[]
  totalPage: number
  totalCount: number
}
/** Loads a page of a store's goods. The server sends the goods in groups, which this function flattens. */
export async function askStoreGoods(
  id_company: Id,
  code: string,
  page: Page,
): Promise<ApiResponse<StoreGoods> | undefined> {
  const response = await server.post<FoundListings | null>('/anon/ic/query', { ...page, id_company, code })
  const rows = listOf(response?.data?.list).flatMap(listOf)
  const { totalPage = 1, totalCount = rows.length } = response?.data ?? {}
  const data = { rows, totalPage: Number(totalPage), totalCount: Number(totalCount) }
  return response && { ...response, data: response.res === 's' ? data : undefined }
}

// ---- Stores recommended by the marketplace ----

export interface StoreToVisit {
  id: number
  name: string
}
/** Loads the recommended stores from a static file. The file has them in groups, which this function flattens. */
export async function askStoresToVisit(): Promise<ApiResponse<StoreToVisit[]> | undefined> {
  const file = await createClient(fileHost).get<StoreToVisit[][]>(settings.storesToVisit, {}, NO_SESSION)
  return file && { ...file, res: file.res ?? 's', data: listOf(file.data).flatMap(listOf) }
}
