import { handleResponseData, server } from '../shell/server'
import type { UserAnswer } from '../shell/store'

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

/** The company whose store is the user's own. Nothing while that can't be told. */
export async function askOwnCompany(): Promise<string | undefined> {
  const user = await server.get<never, UserAnswer>('/get/user')
  if (!user || !handleResponseData(user) || !user.user) return
  const answer = await server.get<never, { company?: { company_id?: number | string } }>('/get/company')
  return answer?.company && text(answer.company.company_id)
}

const text = (id: number | string | undefined) => (Number(id) ? String(id) : '')
