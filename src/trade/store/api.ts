import { verifyIfLost } from '../../shell/lost_responses'
import { type ApiResponse, type RequestOptions, server, uri } from '../../shell/server'
import { type OrNotKnown, readOrNotKnown } from '../../shell/signed_in_user'
import type { FoundListings } from '../listing/api'
import type { Category } from '../listing/category'
import type { Store, StorePicture } from './store'

// What several rooms ask about stores and their companies. `ask…` only reads; everything else changes something.

type Id = number | string

/** What everybody may see can be asked for without a session. */
export const NO_SESSION: RequestOptions = { header: 'none' }

/** The store of a company; nothing when it has none. One's own, with all that its owner may know, is in the shop's. */
export const askStoreOf = (id_company: Id, options?: RequestOptions) =>
  server.get<Store | null>(uri`/anon/icshop/info/${id_company}`, {}, options)

/** With `time` as part of the address, no older answer comes out of a cache. */
export const askStorePictures = (id_company: Id, options?: RequestOptions, time?: number) =>
  server.list<StorePicture>(uri`/anon/icshop/pics/${id_company}`, { time }, options)

/** The categories that a store has bought the label of. */
export const askStoreLabels = (id_company: Id, options?: RequestOptions) =>
  server.list<Category>(uri`/anon/shoplabel/labels/${id_company}`, {}, options)

/** A few goods of a store, and how many it has. */
export const askSampleListings = (id_company: Id, options?: RequestOptions) =>
  server.post<Pick<FoundListings, 'list' | 'totalCount'>>(
    '/anon/ic/query/',
    { page_no: 1, page_size: 3, id_company, code: '' },
    options,
  )

// ---- Companies ----

export const askCompanyName = (id_company: Id) =>
  server.get<{ company_name: string; company_address?: string }>(uri`/anon/company/get/companyname/${id_company}`)

/**
 * The company with this name, which may hold a slash, when it has a store here; `null`: there is none. Only who may not ask is
 * refused.
 */
export async function askCompanyWithStore(name: string): Promise<ApiResponse<Id | null> | undefined> {
  const company = await server.get<{ id?: Id } | null>(uri`/cert/get/company/${{ name }}`)
  const id = company?.res === 's' && company.data?.id
  const store = id ? await askStoreOf(id) : company
  if (store?.response_status) return { res: 'f', msg: store.msg }
  return store && { res: 's', data: id && store.res === 's' && store.data ? id : null }
}

/** What kind of company a seller is. */
export async function askOrgTypeResponse(
  id_company: Id,
  options?: RequestOptions,
): Promise<ApiResponse<number> | undefined> {
  const response = await server.post<Record<string, number>>('/anon/company/companys/orgtype', [id_company], options)
  return response && { ...response, data: response.res === 's' ? (response.data?.[id_company] ?? 0) : undefined }
}
/** The same for who needs no reason; nothing when the server won't tell. */
export const askOrgType = async (id_company: Id, options?: RequestOptions): Promise<OrNotKnown<number | undefined>> =>
  readOrNotKnown(await askOrgTypeResponse(id_company, options), ({ data }) => data)

// ---- Who follows whom ----

/** A store that a company follows, by its owner's company, and since when. */
export interface StoreFollow {
  id_ic_shop: number
  ltm_update: number
}

/** A company that follows a store. */
export interface Follower {
  id_company: number
  ltm_create: number
}

/** The stores that the company of who is signed in follows. */
export const askFollowedStores = () => server.list<StoreFollow>('/icshop/attention/list')
export const askFollowers = (id_company: Id) => server.list<Follower>(uri`/anon/icshop/attentioned/list/${id_company}`)
/** How many stores a company follows, and how many companies follow its own. */
export const askFollowedCount = (id_company: Id) => server.get<number>(uri`/anon/icshop/attention/count/${id_company}`)
export const askFollowerCount = (id_company: Id) =>
  server.get<number>(uri`/anon/icshop/attentioned/count/${id_company}`)

/** For `verifyIfLost`: whether the company of who is signed in follows a store. */
const follows = (id_company: Id, wanted: boolean) => async () => {
  const response = await askFollowedStores()
  const found = response?.data?.some(({ id_ic_shop }) => String(id_ic_shop) === String(id_company))
  return found === wanted
}
export const follow = (id_company: Id): Promise<ApiResponse | undefined> =>
  verifyIfLost(server.post(uri`/icshop/attention/${id_company}`), follows(id_company, true))
export const unfollow = (id_company: Id): Promise<ApiResponse | undefined> =>
  verifyIfLost(server.post(uri`/icshop/unattention/${id_company}`), follows(id_company, false))
