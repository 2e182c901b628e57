import { handleResponseData, server } from '../../shell/server'
import type { UserAnswer } from '../../shell/store'

/** Who looks at the marketplace. Who has no company has an empty one, which is nobody's. */
export interface Viewer {
  signedIn: boolean
  id: string
  company: string
}

/** Nothing when there was no answer. */
export async function askViewer(): Promise<Viewer | undefined> {
  const answer = await server.get<never, UserAnswer>('/get/user')
  return answer && { signedIn: !!answer.user, id: String(answer.user?.id ?? ''), company: text(answer.id_company) }
}

/** The user's own company, whose store he keeps. Nothing while that can't be told. */
export async function askCompany(): Promise<string | undefined> {
  const answer = await server.get<never, { company?: { company_id?: number | string } }>('/get/company')
  return answer?.company && text(answer.company.company_id)
}

/** The same for screens that everybody may see: who has not signed in is not asked about. */
export async function askOwnCompany(): Promise<string | undefined> {
  const user = await server.get<never, UserAnswer>('/get/user')
  return user && handleResponseData(user) && user.user ? askCompany() : undefined
}

const text = (id: number | string | undefined) => (Number(id) ? String(id) : '')
