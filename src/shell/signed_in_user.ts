import { type ApiResponse, listOf, retryOnce, server } from './server'
import { retryAfterRenewal } from './session'
import { setUser, store, type User, type UserResponse } from './store'

/**
 * What could not be asked. It is neither yes nor no: what stands on the screen stays, or shows "-", and the next tap asks
 * again. It is a thing of its own, so that the compiler stops whoever takes it for "there is none":
 *
 *     const company = await askOwnCompany()
 *     if (company === NOT_KNOWN) return
 *     if (!company) return tell('…') // there is none
 */
export const NOT_KNOWN: unique symbol = Symbol('not known')
export type OrNotKnown<T> = T | typeof NOT_KNOWN

/** An answer read as what it tells, for functions like those below. */
export const readOrNotKnown = <Answer, T>(answer: Answer | undefined, read: (answer: Answer) => T): OrNotKnown<T> =>
  answer === undefined ? NOT_KNOWN : read(answer)

/** The same the other way round, for `useLoad`: `useLoad(() => asResponse(askSignedInUser()))`. */
export const asResponse = <T>(asked: Promise<OrNotKnown<T>>): Promise<ApiResponse<T> | undefined> =>
  asked.then((found) => (found === NOT_KNOWN ? undefined : { res: 's', data: found }))

export interface Company {
  company_id: number | string
  company_name?: string
  /** 1 enterprise, 2 individual business; 0 none yet. */
  org_type?: number
  /** 2: the contract with the partner bank is signed. */
  sign_status?: number
  mch_id?: string
  id_bank_member?: string
  company_address?: string
  /** The account that it belongs to, and whether who asks is its administrator: 1. */
  uid?: string
  is_manager?: number
}

/** Who is signed in. His company's id is empty while he has none. */
export type SignedInUser = User & { id_company: string }

/** Who is signed in; `null` is nobody. */
export async function askSignedInUser(): Promise<OrNotKnown<SignedInUser | null>> {
  const response = await retryAfterRenewal(
    () => retryOnce(() => server.get<never, UserResponse>('/get/user')),
    (response) => response && !response.user,
  )
  if (response?.user) setUser(response)
  return readOrNotKnown(response, ({ user, id_company }) => (user ? { ...user, id_company: idText(id_company) } : null))
}

/**
 * What somebody is or has. An answer that doesn't name it says that there is nothing, also when it is a refusal: only no
 * answer leaves it unknown. `ask…OrWhy` are for who stops at a refusal, and tells it.
 */
async function read<Record, T>(path: string, tell: (record: Partial<Record>) => T) {
  const response = await retryAfterRenewal(
    () => retryOnce(() => server.get<never, Partial<Record>>(path)),
    (response) => response && !Object.keys(tell(response) ?? {}).length,
  )
  return (
    response && { res: response.res === 'f' ? ('f' as const) : ('s' as const), msg: response.msg, data: tell(response) }
  )
}
const told = <T>(answer: { data: T } | undefined): OrNotKnown<T> => readOrNotKnown(answer, ({ data }) => data)

/** The company of who is signed in. */
export const askOwnCompanyResponse = () =>
  read<{ company: Company | null }, Company | null>('/get/company', ({ company }) =>
    company && idText(company.company_id) ? company : null,
  )
export const askOwnCompany = async () => told(await askOwnCompanyResponse())

/** What somebody is in his company, and what that has opened; the servers tell it by number. */
const ROLES = {
  1: 'certified',
  2: 'administrator',
  3: 'auctionBuyer',
  6: 'auctionSeller',
  9: 'storeOwner',
  10: 'prospector',
} as const
export type Role = (typeof ROLES)[keyof typeof ROLES]

/** The roles of who is signed in. */
export async function askRolesResponse() {
  const answer = await read<{ roles: number[] | null }, Role[]>('/get/roles', ({ roles }) =>
    listOf(roles).flatMap((role) => ROLES[role as keyof typeof ROLES] ?? []),
  )
  if (answer) store.roles = answer.data
  return answer
}
export const askRoles = async () => told(await askRolesResponse())

/** Loads the user and his roles anew. Without a user nothing changes. */
export async function getuser(): Promise<void> {
  const user = await askSignedInUser()
  if (user && user !== NOT_KNOWN) await askRoles()
}

/** An id as text; 0 stands for none. */
export const idText = (id: number | string | null | undefined): string => (Number(id) ? String(id) : '')
