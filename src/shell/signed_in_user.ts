import { type ApiResponse, listOf, retryOnce, server } from './server'
import { retryAfterRenewal } from './session'
import { setUser, store, type User, type UserResponse } from './store'

/**
 * The value that functions return instead of data if the response was lost. The screen then keeps what it shows, or
 * shows "-", and the next tap sends the request again. Don't confuse it with null, which means that the server has no
 * such data:
 *
 *     const company = await askOwnCompany()
 *     if (company === NOT_KNOWN) return
 *     if (!company) return showAlert('…') // the user has no company
 */
export const NOT_KNOWN: unique symbol = Symbol('not known')
export type OrNotKnown<T> = T | typeof NOT_KNOWN

export const readOrNotKnown = <Answer, T>(answer: Answer | undefined, read: (answer: Answer) => T): OrNotKnown<T> =>
  answer === undefined ? NOT_KNOWN : read(answer)

/**
 * Converts data or `NOT_KNOWN` into a response, which `useLoad` needs: `useLoad(() => asResponse(askSignedInUser()))`.
 */
export const asResponse = <T>(asked: Promise<OrNotKnown<T>>): Promise<ApiResponse<T> | undefined> =>
  asked.then((found) => (found === NOT_KNOWN ? undefined : { res: 's', data: found }))

export interface Company {
  company_id: number | string
  company_name?: string
  /** 1: enterprise, 2: individual business, 0: not chosen yet. */
  org_type?: number
  /** 2: the contract with the partner bank is signed. */
  sign_status?: number
  mch_id?: string
  id_bank_member?: string
  company_address?: string
  /** `uid`: the user who owns the company. `is_manager` 1: the signed-in user is its administrator. */
  uid?: string
  is_manager?: number
}

/** The signed-in user. `id_company` is empty if the user has no company. */
export type SignedInUser = User & { id_company: string }

/** Loads the signed-in user. Returns null if nobody is signed in. */
export async function askSignedInUser(): Promise<OrNotKnown<SignedInUser | null>> {
  const response = await retryAfterRenewal(
    () => retryOnce(() => server.get<never, UserResponse>('/get/user')),
    (response) => response && !response.user,
  )
  if (response?.user) setUser(response)
  return readOrNotKnown(response, ({ user, id_company }) => (user ? { ...user, id_company: idText(id_company) } : null))
}

/**
 * Loads data of the signed-in user, such as the company. If the response doesn't contain such data, the user has none,
 * even if the response is a refusal. Its text (`msg`) is returned too, for callers that show why the server refused.
 */
async function loadOwn<Record, T>(path: string, extract: (record: Partial<Record>) => T) {
  const response = await retryAfterRenewal(
    () => retryOnce(() => server.get<never, Partial<Record>>(path)),
    (response) => response && !Object.keys(extract(response) ?? {}).length,
  )
  return (
    response && {
      res: response.res === 'f' ? ('f' as const) : ('s' as const),
      msg: response.msg,
      data: extract(response),
    }
  )
}
const dataOrNotKnown = <T>(answer: { data: T } | undefined): OrNotKnown<T> => readOrNotKnown(answer, ({ data }) => data)

export const askOwnCompanyResponse = () =>
  loadOwn<{ company: Company | null }, Company | null>('/get/company', ({ company }) =>
    company && idText(company.company_id) ? company : null,
  )
export const askOwnCompany = async () => dataOrNotKnown(await askOwnCompanyResponse())

/** Roles of a user, keyed by their number on the servers. Each gives access to certain functions. */
const ROLES = {
  1: 'certified',
  2: 'administrator',
  3: 'auctionBuyer',
  6: 'auctionSeller',
  9: 'storeOwner',
  10: 'prospector',
} as const
export type Role = (typeof ROLES)[keyof typeof ROLES]

/** Loads the roles of the signed-in user, and updates `store.roles`. */
export async function askRolesResponse() {
  const answer = await loadOwn<{ roles: number[] | null }, Role[]>('/get/roles', ({ roles }) =>
    listOf(roles).flatMap((role) => ROLES[role as keyof typeof ROLES] ?? []),
  )
  if (answer) store.roles = answer.data
  return answer
}
export const askRoles = async () => dataOrNotKnown(await askRolesResponse())

/** Loads the signed-in user and his roles into the app's state (`store`). Changes nothing if nobody is signed in. */
export async function getuser(): Promise<void> {
  const user = await askSignedInUser()
  if (user && user !== NOT_KNOWN) await askRoles()
}

/** Returns an id as text. Servers send 0 for "none", which becomes an empty text. */
export const idText = (id: number | string | null | undefined): string => (Number(id) ? String(id) : '')
