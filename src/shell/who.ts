import { type Answer, insist, listOf, server } from './server'
import { setUser, store, type User, type UserAnswer } from './store'
import { renewing } from './user'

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
  const { Cookie } = store.head
  const answer = await insist(() => server.get<never, UserAnswer>('/get/user'))
  if (answer && !answer.user) {
    await renewing() // nobody is there as long as a lost session isn't back
    if (Cookie !== store.head.Cookie) return askUser()
  }
  if (answer?.user) setUser(answer)
  return known(answer, ({ user, id_company }) => (user ? { ...user, id_company: idOf(id_company) } : null))
}

/**
 * What somebody is or has. `ask…OrWhy` gives the answer, for `useLoad` and for who tells why there is none. A refusal tells it
 * only where it says that there is nothing: for want of rights or of a certification.
 */
async function read<Record, T>(path: string, tell: (record: Partial<Record>) => T): Promise<Answer<T> | undefined> {
  const answer = await insist(() => server.get<never, Partial<Record>>(path))
  if (answer?.res === 'f' && answer.response_status !== 'NO_ROLE' && !/实名|认证|[先未]登录/.test(answer.msg ?? ''))
    return { res: 'f', msg: answer.msg }
  return answer && { res: 's', data: tell(answer) }
}
const told = <T>(answer: Answer<T> | undefined): Known<T> => (answer?.res === 's' ? answer.data! : unknown)

/** The company of who is signed in. Its codes can come as texts. */
export const askCompanyOrWhy = () =>
  read<{ company: Company | null }, Company | null>('/get/company', ({ company }) => {
    if (!company || !idOf(company.company_id)) return null
    for (const code of ['org_type', 'sign_status', 'is_manager'] as const)
      if (code in company) company[code] = Number(company[code])
    return company
  })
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
export async function askRolesOrWhy(): Promise<Answer<Role[]> | undefined> {
  const answer = await read<{ roles: number[] | null }, Role[]>('/get/roles', ({ roles }) =>
    listOf(roles).flatMap((role) => ROLES[role as keyof typeof ROLES] ?? []),
  )
  if (answer?.data) store.roles = answer.data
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
