import { type Answer, insist, listOf, server } from './server'
import { setUser, store, type User, type UserAnswer } from './store'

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

/** The same the other way round, for `useLoad`: `useLoad(() => answerOf(askRoles()))`. */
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
  const { Cookie } = store.head
  const answer = await insist(() => server.get<never, UserAnswer>('/get/user'))
  if (answer && !answer.user && Cookie !== store.head.Cookie) return askUser() // the lost session has been renewed since
  if (answer?.user) setUser(answer)
  return known(answer, ({ user, id_company }) => (user ? { ...user, id_company: idOf(id_company) } : null))
}

/** The company of who is signed in. */
export async function askCompany(): Promise<Known<Company | null>> {
  const answer = await insist(() => server.get<never, { company?: Company | null }>('/get/company'))
  return known(answer, ({ company }) => (company && idOf(company.company_id) ? company : null))
}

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
export async function askRoles(): Promise<Known<Role[]>> {
  const answer = await insist(() => server.get<never, { roles?: number[] | null }>('/get/roles'))
  const roles = known(answer, (given) => listOf(given.roles).flatMap((role) => ROLES[role as keyof typeof ROLES] ?? []))
  if (roles !== unknown) store.roles = roles
  return roles
}

/** An id as text; 0 stands for none. */
export const idOf = (id: number | string | null | undefined): string => (Number(id) ? String(id) : '')
