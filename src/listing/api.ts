import { settings } from '../settings'
import { mapIfSuccess, NOT_APPLIED, NOT_SENT, verifyAddedIfLost, verifyIfLost } from '../shell/lost_responses'
import { type ApiResponse, createClient, fileHost, listOf, retryOnce, server, uri } from '../shell/server'
import { askOwnCompany, NOT_KNOWN } from '../shell/signed_in_user'
import { askDeliveryTimes, askListing, askPriceTiers, type FoundListings } from '../trade/listing/api'
import type { DeliveryTime, Listing, PriceTier } from '../trade/listing/listing'
import { askStoreLabels, NO_SESSION } from '../trade/store/api'
import { askRefreshPayments } from '../wallet/api'
import { isDraft, isInReview, isOnSale, isWithdrawn, stateCode } from './own/states'
import type { TopListEntry, Winner } from './places/top_list'

// What a company asks about its own listings, and about what puts them and its store forward. `ask…` only reads;
// everything else changes something.

type Id = number | string

/** Which page of a list, from 1 on. */
export interface Page {
  page_no: number
  page_size: number
}
export interface PagedResponse<Row> {
  list?: Row[]
  totalPage?: number
}

/** For `verifyIfLost`: whether the listing itself shows that a change has happened. */
const listingSays = (id: Id, has: (listing: Listing) => boolean) => async () => {
  const { data } = (await askListing(id)) ?? {}
  return !!data && has(data) && data
}

// ---- Writing one ----

/** By the code of their state as text; "0": all. */
export const askListings = (state_goods: string, page: Page) =>
  server.post<PagedResponse<Listing>>('/ic/page/query', { code: '', state_goods, flag_refresh: 0, ...page })

/** One that is there already, and that nobody has written in yet, is as good as a new one. */
export const createListing = (named: Pick<Listing, 'code_goods' | 'brand_goods'>) =>
  verifyIfLost(server.post<Pick<Listing, 'id'>>('/ic/create', { ...named, min_buy: 1 }), async () => {
    const drafts = await askListings(String(stateCode('draft')), { page_no: 1, page_size: 10 })
    const isNew = (one: Listing) => !one.package_goods && !one.batch_no && !Number(one.stock) && !one.desc_goods
    const made = listOf(drafts?.data?.list).find(
      (one) => one.code_goods === named.code_goods && one.brand_goods === named.brand_goods && isNew(one),
    )
    return made ?? (drafts?.data?.list && NOT_APPLIED)
  })

/** Whether the servers have what was sent: 0 and an empty text are nothing, and a number can come as text. */
const same = <Row extends object>(there: Row, sent: { [Name in keyof Row]?: unknown }, names: (keyof Row)[]) =>
  names.every((name) => String(there[name] || '') === String(sent[name] || ''))
const sameRows = <Row extends object>(there: Row[] | undefined, sent: Row[], names: (keyof Row)[]) =>
  there?.length === sent.length && there.every((row, n) => same(row, sent[n]!, names))

const TEXTS = ['code_goods', 'brand_goods', 'package_goods', 'batch_no', 'desc_goods', 'name_attachment'] as const

/** The whole record goes back. A change of what a reviewer has read takes the listing out of its review. */
export const updateListing = (record: { id: Listing['id'] } & { [Name in keyof Listing]?: unknown }) =>
  verifyIfLost(
    server.post<Pick<Listing, 'state_goods'>>('/ic/update', record),
    listingSays(record.id, (there) => same(there, record, [...TEXTS, 'stock', 'min_buy'])),
  )
export const updateDelivery = (id: Id, entries: DeliveryTime[]) =>
  verifyIfLost(server.post(uri`/ic/update/delivery/${id}`, entries), async () =>
    sameRows((await askDeliveryTimes(id))?.data, entries, ['type_delivery', 'day_delivery']),
  )
export const updatePrices = (id: Id, tiers: PriceTier[]) =>
  verifyIfLost(server.post(uri`/ic/update/prices/${id}`, tiers), async () =>
    sameRows((await askPriceTiers(id))?.data, tiers, ['quantity', 'price_cn', 'price_hk']),
  )
/** It takes the place of the former one, and is stored under another address. */
export async function uploadListingPicture(id: Id, picture: File) {
  const before = await retryOnce(() => askListing(id))
  if (!before) return NOT_SENT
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
    listingSays(id, ({ url_pic }) => !url_pic),
  )
export const deleteDatasheet = (id: Id) =>
  verifyIfLost(
    server.post(uri`/ic/delattachment/${id}`),
    listingSays(id, ({ name_attachment }) => !name_attachment),
  )

// ---- From state to state ----

type Moved = Promise<ApiResponse<Listing> | undefined>

/** The review can have ended before anybody asks: a listing that no longer stands as `before` has been in it. */
export const submitListing = (id: Id, before: Listing['state_goods'] | undefined): Moved =>
  verifyIfLost(server.post<Listing>(uri`/ic/submit/audit/${id}`), async () => {
    const listing = (await askListing(id))?.data
    const moved = !!listing && (isInReview(listing) || (!!before && listing.state_goods !== before))
    return moved ? listing : listing && before && NOT_APPLIED
  })
export const withdrawFromReview = (id: Id): Moved =>
  verifyIfLost(server.post<Listing>(uri`/ic/remoke/audit/${id}`), listingSays(id, isDraft))
export const putOnSale = (id: Id): Moved =>
  verifyIfLost(server.post<Listing>(uri`/ic/puton/${id}`), listingSays(id, isOnSale))
export const withdrawListing = (id: Id): Moved =>
  verifyIfLost(server.post<Listing>(uri`/ic/withdraw/${id}`), listingSays(id, isWithdrawn))
export const deleteListing = (id: Id): Moved =>
  verifyIfLost(server.post<Listing>(uri`/ic/delete/draft/${id}`), async () => {
    const response = await askListing(id)
    return !!response && !response.data && ({ id } as Listing)
  })

// ---- Coming first in the search, for coins ----

/** Own listings on sale: with 1 those on the refresh list, with 0 the others, and all without it. */
export const askOnSale = (query: { flag_refresh?: 0 | 1; code: string; state_goods?: 4 }, page: Page) =>
  server.post<PagedResponse<Listing>>('/ic/refresh/page', { ...query, ...page })

type Named = Pick<Listing, 'id' | 'code_goods'>
const ALIKE: Page = { page_no: 1, page_size: 100 }

/** They come and go together: the first tells for all. */
const isOn =
  (
    [first]: Named[],
    wanted: boolean,
    ask: (code: string) => Promise<ApiResponse<PagedResponse<{ id: Listing['id'] }>> | undefined>,
  ) =>
  async () => {
    const response = first && (await ask(first.code_goods))
    return response?.res === 's' && listOf(response.data?.list).some(({ id }) => id === first!.id) === wanted
  }
const refreshed = (code: string) => askOnSale({ flag_refresh: 1, code }, ALIKE)
const idsOf = (listings: Named[]) => listings.map(({ id }) => id)

export const addToRefreshList = (listings: Named[]) =>
  verifyIfLost(server.post('/ic/refresh/add', idsOf(listings)), isOn(listings, true, refreshed))
export const removeFromRefreshList = (listings: Named[]) =>
  verifyIfLost(server.post('/ic/refresh/del', idsOf(listings)), isOn(listings, false, refreshed))
/** For so many coins, in 1/1,000 yuan. `confirmResend`: see `verifyIfLost`. */
export const payForRefresh = (listings: Named[], sum: number, confirmResend: () => Promise<boolean>) =>
  verifyAddedIfLost(
    server.post('/ic/refresh/pay/fresh?is_all=0', idsOf(listings)),
    { duplicateKey: `refresh ${sum}`, ask: askRefreshPayments, matches: ({ money }) => Number(money) === sum },
    { confirmResend },
  )

// ---- The five places at the top ----

/** A part number of the top list under the id of its listing. */
export type TopListRecord = TopListEntry & { id: Listing['id'] }

/** Those that a company wants at the top. */
export async function askTopList(
  code: string,
  page: Page,
): Promise<ApiResponse<PagedResponse<TopListRecord>> | undefined> {
  const response = await server.get<PagedResponse<TopListEntry>>('/topic/topicpage', { ...page, code })
  const list = listOf(response?.data?.list).map((entry) => ({ ...entry, id: entry.id_goods }))
  return response && { ...response, data: response.data && { ...response.data, list } }
}
const placed = (code: string) => askTopList(code, ALIKE)

export const addToTopList = (listings: Named[]) =>
  verifyIfLost(server.post('/topic/addtolist', idsOf(listings)), isOn(listings, true, placed))
export const removeFromTopList = (listings: Named[]) =>
  verifyIfLost(server.post('/topic/delfromlist', idsOf(listings)), isOn(listings, false, placed))

/** In 1/1,000 yuan. */
export const placeBid = ({ id_goods, code_goods }: TopListEntry, price_offer: number) =>
  verifyIfLost(server.post('/topic/offer', { id_goods, price_offer }), async () => {
    const own = (await placed(code_goods))?.data?.list?.find(({ id }) => id === id_goods)?.selfOffer
    return Number(own?.price_offer) === price_offer
  })

/** Who holds the places today, by the offers of yesterday. */
export const askWinners = () => server.list<Winner>('/topic/top/today')

// ---- Labels: for a year, a category shows the store among the first ----

/** In 1/1,000 yuan. */
export const askLabelPrice = (id_category: string) => server.get<number>(uri`/shoplabel/price/${id_category}`)

/** Whether the company has the label of a category already; the answer says why when that can't be had. */
export async function askHasLabel(id_category: string): Promise<ApiResponse<boolean> | undefined> {
  const company = await askOwnCompany()
  if (company === NOT_KNOWN) return undefined
  if (!company) return { res: 's', data: false }
  const response = await askStoreLabels(company.company_id)
  return (
    response && { ...response, data: !!response.data?.some(({ id_catelog }) => String(id_catelog) === id_category) }
  )
}

/** A label is ordered in two steps; one that is never paid for does no harm. */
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

// ---- What a store shows ----

export interface StoreGoods {
  rows: Listing[]
  totalPage: number
  totalCount: number
}
/** Its goods come in groups, which mean nothing here. */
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

// ---- Stores that the platform recommends ----

export interface StoreToVisit {
  id: number
  name: string
}
/** They lie in a file, in groups. */
export async function askStoresToVisit(): Promise<ApiResponse<StoreToVisit[]> | undefined> {
  const file = await createClient(fileHost).get<StoreToVisit[][]>(settings.storesToVisit, {}, NO_SESSION)
  return file && { ...file, res: file.res ?? 's', data: listOf(file.data).flatMap(listOf) }
}
