import { verifyIfLost } from '../../shell/lost_responses'
import { type ApiResponse, type RequestOptions, server, uri } from '../../shell/server'
import { type OrNotKnown, readOrNotKnown } from '../../shell/signed_in_user'
import type { FoundListings } from '../listing/api'
import type { Category } from '../listing/category'
import type { Store, StorePicture } from './store'

// Requests about stores and companies, shared by several feature folders. Functions named `ask…` only read; the others
// change data.

type Id = number | string

/** Option for requests of public data: sends no session headers. */
export const NO_SESSION: RequestOptions = { header: 'none' }

/** Loads the public record of a company's store; `null` if it has none. `shop/api.ts` loads the user's own store. */
export const askStoreOf = (id_company: Id, options?: RequestOptions) =>
  server.get<Store | null>(uri`/anon/icshop/info/${id_company}`, {}, options)

/** Loads a store's pictures. Pass a different `time` on each call to keep caches from returning an old response. */
export const askStorePictures = (id_company: Id, options?: RequestOptions, time?: number) =>
  server.list<StorePicture>(uri`/anon/icshop/pics/${id_company}`, { time }, options)

/** Loads a store's labels: paid tags with the name of a category, which the app shows on the store's card. */
export const askStoreLabels = (id_company: Id, options?: RequestOptions) =>
  server.list<Category>(uri`/anon/shoplabel/labels/${id_company}`, {}, options)

/** Loads three listings of a store, and the number of all its listings. */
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
 * Loads the id of the company with this name. `data` is `null` if there is no such company, or if it has no store on
 * this marketplace. If the user lacks a permission, returns a refused response (`res: 'f'`) with the server's message.
 */
export async function askSellerIdByName(name: string): Promise<ApiResponse<Id | null> | undefined> {
  // A company's name may contain a slash. `uri` encodes slashes in `{ name }`, but refuses them in plain values.
  const company = await server.get<{ id?: Id } | null>(uri`/cert/get/company/${{ name }}`)
  const id = company?.res === 's' && company.data?.id
  const store = id ? await askStoreOf(id) : company
  if (store?.response_status) return { res: 'f', msg: store.msg }
  return store && { res: 's', data: id && store.res === 's' && store.data ? id : null }
}

/** Loads the kind of a seller: 1 enterprise, 2 individual business, 0 without a certified company. */
export async function askOrgTypeResponse(
  id_company: Id,
  options?: RequestOptions,
): Promise<ApiResponse<number> | undefined> {
  const response = await server.post<Record<string, number>>('/anon/company/companys/orgtype', [id_company], options)
  return response && { ...response, data: response.res === 's' ? (response.data?.[id_company] ?? 0) : undefined }
}
/**
 * Like `askOrgTypeResponse`, but returns only the number: undefined if the server refused the request, `NOT_KNOWN` if
 * the response was lost.
 */
export const askOrgType = async (id_company: Id, options?: RequestOptions): Promise<OrNotKnown<number | undefined>> =>
  readOrNotKnown(await askOrgTypeResponse(id_company, options), ({ data }) => data)

// ---- Following stores ----

/** A store that a company follows. */
export interface StoreFollow {
  /** Id of the company that owns the store. */
  id_ic_shop: number
  /** When the company began to follow the store. */
  ltm_update: number
}

export interface Follower {
  id_company: number
  ltm_create: number
}

/** Loads the stores that the user's company follows. */
export const askFollowedStores = () => server.list<StoreFollow>('/icshop/attention/list')
export const askFollowers = (id_company: Id) => server.list<Follower>(uri`/anon/icshop/attentioned/list/${id_company}`)
/** Loads how many stores a company follows. `askFollowerCount` loads how many companies follow its store. */
export const askFollowedCount = (id_company: Id) => server.get<number>(uri`/anon/icshop/attention/count/${id_company}`)
export const askFollowerCount = (id_company: Id) =>
  server.get<number>(uri`/anon/icshop/attentioned/count/${id_company}`)

/**
 * Returns a check for `verifyIfLost`: after a lost response, it tests whether the user's company now follows the store
 * (`wanted` true) or no longer does (`wanted` false).
 */
const makeFollowCheck = (id_company: Id, wanted: boolean) => async () => {
  const response = await askFollowedStores()
  const found = response?.data?.some(({ id_ic_shop }) => String(id_ic_shop) === String(id_company))
  return found === wanted
}
export const follow = (id_company: Id): Promise<ApiResponse | undefined> =>
  verifyIfLost(server.post(uri`/icshop/attention/${id_company}`), makeFollowCheck(id_company, true))
export const unfollow = (id_company: Id): Promise<ApiResponse | undefined> =>
  verifyIfLost(server.post(uri`/icshop/unattention/${id_company}`), makeFollowCheck(id_company, false))
