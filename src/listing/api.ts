import { settings } from '../settings'
import { NOT_ARRIVED, orAdded, orArrived, tells, UNSENT } from '../shell/changes'
import { type Answer, at, connect, fileHost, insist, listOf, server } from '../shell/server'
import { askCompany, unknown } from '../shell/who'
import { askDelivery, askListing, askPrices, type Found } from '../trade/listing/api'
import type { Delivery, Listing, PriceTier } from '../trade/listing/listing'
import { askLabels, PUBLIC } from '../trade/store/api'
import { askRefreshesPaid } from '../wallet/api'
import { codeOf, isDraft, isInReview, isOnSale, isWithdrawn } from './own/states'
import type { Entry, Winner } from './places/entry'

// What a company asks about its own listings, and about what puts them and its store forward. `ask…` only reads;
// everything else changes something.

type Id = number | string

/** Which page of a list, from 1 on. */
export interface Page {
  page_no: number
  page_size: number
}
export interface Paged<Row> {
  list?: Row[]
  totalPage?: number
}

/** For `orArrived`: whether the listing itself shows that a change has happened. */
const listingSays = (id: Id, has: (listing: Listing) => boolean) => async () => {
  const { data } = (await askListing(id)) ?? {}
  return !!data && has(data) && data
}

// ---- Writing one ----

/** By the code of their state as text; "0": all. */
export const askListings = (state_goods: string, page: Page) =>
  server.post<Paged<Listing>>('/ic/page/query', { code: '', state_goods, flag_refresh: 0, ...page })

/** One that is there already, and that nobody has written in yet, is as good as a new one. */
export const createListing = (named: Pick<Listing, 'code_goods' | 'brand_goods'>) =>
  orArrived(server.post<Pick<Listing, 'id'>>('/ic/create', { ...named, min_buy: 1 }), async () => {
    const drafts = await askListings(String(codeOf('draft')), { page_no: 1, page_size: 10 })
    const isNew = (one: Listing) => !one.package_goods && !one.batch_no && !Number(one.stock) && !one.desc_goods
    const made = listOf(drafts?.data?.list).find(
      (one) => one.code_goods === named.code_goods && one.brand_goods === named.brand_goods && isNew(one),
    )
    return made ?? (drafts?.data?.list && NOT_ARRIVED)
  })

/** Whether the servers have what was sent: 0 and an empty text are nothing, and a number can come as text. */
const same = <Row extends object>(there: Row, sent: { [Name in keyof Row]?: unknown }, names: (keyof Row)[]) =>
  names.every((name) => String(there[name] || '') === String(sent[name] || ''))
const sameRows = <Row extends object>(there: Row[] | undefined, sent: Row[], names: (keyof Row)[]) =>
  there?.length === sent.length && there.every((row, n) => same(row, sent[n]!, names))

const TEXTS = ['code_goods', 'brand_goods', 'package_goods', 'batch_no', 'desc_goods', 'name_attachment'] as const

/** The whole record goes back. A change of what a reviewer has read takes the listing out of its review. */
export const updateListing = (record: { id: Listing['id'] } & { [Name in keyof Listing]?: unknown }) =>
  orArrived(
    server.post<Pick<Listing, 'state_goods'>>('/ic/update', record),
    listingSays(record.id, (there) => same(there, record, [...TEXTS, 'stock', 'min_buy'])),
  )
export const updateDelivery = (id: Id, entries: Delivery[]) =>
  orArrived(server.post(at`/ic/update/delivery/${id}`, entries), async () =>
    sameRows((await askDelivery(id))?.data, entries, ['type_delivery', 'day_delivery']),
  )
export const updatePrices = (id: Id, tiers: PriceTier[]) =>
  orArrived(server.post(at`/ic/update/prices/${id}`, tiers), async () =>
    sameRows((await askPrices(id))?.data, tiers, ['quantity', 'price_cn', 'price_hk']),
  )
/** It takes the place of the former one, and is stored under another address. */
export async function uploadSample(id: Id, picture: File) {
  const before = await insist(() => askListing(id))
  if (!before) return UNSENT
  return orArrived(
    server.upload(at`/ic/pic/${id}`, 'goods_img', picture),
    async (former) => {
      const now = former === undefined ? undefined : await askListing(id)
      return tells(now, (listing) => !!listing?.url_pic && listing.url_pic !== former && listing)
    },
    tells(before, (listing) => listing?.url_pic ?? ''),
  )
}
export const deleteSample = (id: Id) =>
  orArrived(
    server.post(at`/ic/delpic/${id}`),
    listingSays(id, ({ url_pic }) => !url_pic),
  )
export const deleteDatasheet = (id: Id) =>
  orArrived(
    server.post(at`/ic/delattachment/${id}`),
    listingSays(id, ({ name_attachment }) => !name_attachment),
  )

// ---- From state to state ----

type Moved = Promise<Answer<Listing> | undefined>

/** The review can have ended before anybody asks: a listing that no longer stands as `before` has been in it. */
export const submitListing = (id: Id, before: Listing['state_goods'] | undefined): Moved =>
  orArrived(server.post<Listing>(at`/ic/submit/audit/${id}`), async () => {
    const listing = (await askListing(id))?.data
    const moved = !!listing && (isInReview(listing) || (!!before && listing.state_goods !== before))
    return moved ? listing : listing && before && NOT_ARRIVED
  })
export const revokeReview = (id: Id): Moved =>
  orArrived(server.post<Listing>(at`/ic/remoke/audit/${id}`), listingSays(id, isDraft))
export const putOnSale = (id: Id): Moved =>
  orArrived(server.post<Listing>(at`/ic/puton/${id}`), listingSays(id, isOnSale))
export const withdrawListing = (id: Id): Moved =>
  orArrived(server.post<Listing>(at`/ic/withdraw/${id}`), listingSays(id, isWithdrawn))
export const deleteListing = (id: Id): Moved =>
  orArrived(server.post<Listing>(at`/ic/delete/draft/${id}`), async () => {
    const answer = await askListing(id)
    return !!answer && !answer.data && ({ id } as Listing)
  })

// ---- Coming first in the search, for coins ----

/** Own listings on sale: with 1 those on the refresh list, with 0 the others, and all without it. */
export const askOnSale = (query: { flag_refresh?: 0 | 1; code: string; state_goods?: 4 }, page: Page) =>
  server.post<Paged<Listing>>('/ic/refresh/page', { ...query, ...page })

type Named = Pick<Listing, 'id' | 'code_goods'>
const ALIKE: Page = { page_no: 1, page_size: 100 }

/** They come and go together: the first tells for all. */
const isOn =
  (
    [first]: Named[],
    wanted: boolean,
    ask: (code: string) => Promise<Answer<Paged<{ id: Listing['id'] }>> | undefined>,
  ) =>
  async () => {
    const answer = first && (await ask(first.code_goods))
    return answer?.res === 's' && listOf(answer.data?.list).some(({ id }) => id === first!.id) === wanted
  }
const refreshed = (code: string) => askOnSale({ flag_refresh: 1, code }, ALIKE)
const idsOf = (listings: Named[]) => listings.map(({ id }) => id)

export const addToRefresh = (listings: Named[]) =>
  orArrived(server.post('/ic/refresh/add', idsOf(listings)), isOn(listings, true, refreshed))
export const takeFromRefresh = (listings: Named[]) =>
  orArrived(server.post('/ic/refresh/del', idsOf(listings)), isOn(listings, false, refreshed))
/** For so many coins, in 1/1,000 yuan. `anew`: see `orArrived`. */
export const payRefresh = (listings: Named[], sum: number, anew: () => Promise<boolean>) =>
  orAdded(
    server.post('/ic/refresh/pay/fresh?is_all=0', idsOf(listings)),
    { alike: `refresh ${sum}`, ask: askRefreshesPaid, isIt: ({ money }) => Number(money) === sum },
    { anew },
  )

// ---- The five places at the top ----

/** A part number of the top list under the id of its listing. */
export type Placed = Entry & { id: Listing['id'] }

/** Those that a company wants at the top. */
export async function askPlaces(code: string, page: Page): Promise<Answer<Paged<Placed>> | undefined> {
  const answer = await server.get<Paged<Entry>>('/topic/topicpage', { ...page, code })
  const list = listOf(answer?.data?.list).map((entry) => ({ ...entry, id: entry.id_goods }))
  return answer && { ...answer, data: answer.data && { ...answer.data, list } }
}
const placed = (code: string) => askPlaces(code, ALIKE)

export const addToPlaces = (listings: Named[]) =>
  orArrived(server.post('/topic/addtolist', idsOf(listings)), isOn(listings, true, placed))
export const takeFromPlaces = (listings: Named[]) =>
  orArrived(server.post('/topic/delfromlist', idsOf(listings)), isOn(listings, false, placed))

/** In 1/1,000 yuan. */
export const offerFor = ({ id_goods, code_goods }: Entry, price_offer: number) =>
  orArrived(server.post('/topic/offer', { id_goods, price_offer }), async () => {
    const own = (await placed(code_goods))?.data?.list?.find(({ id }) => id === id_goods)?.selfOffer
    return Number(own?.price_offer) === price_offer
  })

/** Who holds the places today, by the offers of yesterday. */
export const askWinners = () => server.list<Winner>('/topic/top/today')

// ---- Labels: for a year, a category shows the store among the first ----

/** In 1/1,000 yuan. */
export const askLabelPrice = (id_category: string) => server.get<number>(at`/shoplabel/price/${id_category}`)

/** Whether the company has the label of a category already; the answer says why when that can't be had. */
export async function askHeld(id_category: string): Promise<Answer<boolean> | undefined> {
  const company = await askCompany()
  if (company === unknown) return undefined
  if (!company) return { res: 's', data: false }
  const answer = await askLabels(company.company_id)
  return answer && { ...answer, data: !!answer.data?.some(({ id_catelog }) => String(id_catelog) === id_category) }
}

/** A label is ordered in two steps; one that is never paid for does no harm. */
export async function orderLabel(id_category: string): Promise<Answer<{ id: number }> | undefined> {
  const added = await server.post<{ id_label: number }>('/shoplabel/add', { id_category })
  if (added?.res !== 's') return added && { ...added, data: undefined }
  return server.post<{ id: number }>(at`/shoplabel/create/order/${added.data?.id_label ?? ''}`)
}
export const payLabel = (order: number, id_category: string, anew: () => Promise<boolean>) =>
  orArrived(
    server.post(at`/shoplabel/pay/${order}/byBalance`),
    async () => tells(await askHeld(id_category), (held) => held),
    undefined,
    { same: `label ${id_category}`, anew },
  )

// ---- What a store shows ----

export interface Wares {
  rows: Listing[]
  totalPage: number
  totalCount: number
}
/** Its goods come in groups, which mean nothing here. */
export async function askWares(id_company: Id, code: string, page: Page): Promise<Answer<Wares> | undefined> {
  const answer = await server.post<Found | null>('/anon/ic/query', { ...page, id_company, code })
  const rows = listOf(answer?.data?.list).flatMap(listOf)
  const { totalPage = 1, totalCount = rows.length } = answer?.data ?? {}
  const data = { rows, totalPage: Number(totalPage), totalCount: Number(totalCount) }
  return answer && { ...answer, data: answer.res === 's' ? data : undefined }
}

// ---- Stores that the platform recommends ----

export interface Recommended {
  id: number
  name: string
}
/** They lie in a file, in groups. */
export async function askRecommended(): Promise<Answer<Recommended[]> | undefined> {
  const file = await connect(fileHost).get<Recommended[][]>(settings.storesToVisit, {}, PUBLIC)
  return file && { ...file, res: file.res ?? 's', data: listOf(file.data).flatMap(listOf) }
}
