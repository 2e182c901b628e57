import { type Answer, insist, listOf, server } from './server'
import { setUser, store, type User, type UserAnswer } from './store'
import { inSession } from './user'

/**
 * What could not be asked. It is neither yes nor no: what stands on the screen stays, or shows "-", and the next tap asks
 * again. It is a thing of its own, so that the compiler stops whoever takes it for "there is none":
 *
 *     const company = await askCompany()
 *     if (company === unknown) return
 *     if (!company) return tell('…') // there is none
 */
export const unknown: unique symbol = Symbol('not known')
export type Known<T> = T | typeof unknown

/** An answer read as what it tells, for functions like those below. */
export const known = <Answer, T>(answer: Answer | undefined, read: (answer: Answer) => T): Known<T> =>
  answer === undefined ? unknown : read(answer)

/** The same the other way round, for `useLoad`: `useLoad(() => answerOf(askUser()))`. */
export const answerOf = <T>(asked: Promise<Known<T>>): Promise<Answer<T> | undefined> =>
  asked.then((found) => (found === unknown ? undefined : { res: 's', data: found }))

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
export type Person = User & { id_company: string }

/** Who is signed in; `null` is nobody. */
export async function askUser(): Promise<Known<Person | null>> {
  const answer = await inSession(
    () => insist(() => server.get<never, UserAnswer>('/get/user')),
    (answer) => answer && !answer.user,
  )
  if (answer?.user) setUser(answer)
  return known(answer, ({ user, id_company }) => (user ? { ...user, id_company: idOf(id_company) } : null))
}

/**
 * What somebody is or has. An answer that doesn't name it says that there is nothing, also when it is a refusal: only no
 * answer leaves it unknown. `ask…OrWhy` are for who stops at a refusal, and tells it.
 */
async function read<Record, T>(path: string, tell: (record: Partial<Record>) => T) {
  const answer = await inSession(
    () => insist(() => server.get<never, Partial<Record>>(path)),
    (answer) => answer && !Object.keys(tell(answer) ?? {}).length,
  )
  return answer && { res: answer.res === 'f' ? ('f' as const) : ('s' as const), msg: answer.msg, data: tell(answer) }
}
const told = <T>(answer: { data: T } | undefined): Known<T> => known(answer, ({ data }) => data)

/** The company of who is signed in. */
export const askCompanyOrWhy = () =>
  read<{ company: Company | null }, Company | null>('/get/company', ({ company }) =>
    company && idOf(company.company_id) ? company : null,
  )
export const askCompany = async () => told(await askCompanyOrWhy())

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
export async function askRolesOrWhy() {
  const answer = await read<{ roles: number[] | null }, Role[]>('/get/roles', ({ roles }) =>
    listOf(roles).flatMap((role) => ROLES[role as keyof typeof ROLES] ?? []),
  )
  if (answer) store.roles = answer.data
  return answer
}
export const askRoles = async () => told(await askRolesOrWhy())

/** Loads the user and his roles anew. Without a user nothing changes. */
export async function getuser(): Promise<void> {
  const user = await askUser()
  if (user && user !== unknown) await askRoles()
}

/** An id as text; 0 stands for none. */
export const idOf = (id: number | string | null | undefined): string => (Number(id) ? String(id) : '')
