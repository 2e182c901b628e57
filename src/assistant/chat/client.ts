import { during } from '../../shell/loading'
import { open } from '../../shell/navigation'
import { ai, aiServer } from '../../shell/server'
import type { User } from '../../shell/store'
import type { Balance } from './records'

/** Where a file of the AI service is shown from. */
export const fileAddress = (url: string): string => `${ai}/aifile/file?fileUrl=${url}`

/** Most answers about conversations hold a second result inside, which can refuse by itself. */
export async function inner<T>(path: string, body?: Record<string, unknown>): Promise<T | undefined> {
  const answer = await aiServer.post<{ code?: number; data?: T }>(path, body)
  return answer?.res === 's' && answer.data?.code === 200 ? (answer.data.data ?? undefined) : undefined
}

/** Who is signed in at the AI service: nobody is `null`, no answer `undefined`. */
export async function getUser(): Promise<User | null | undefined> {
  const answer = await aiServer.get<never, { user?: User | null }>('/get/user')
  return answer && (Object.keys(answer.user ?? {}).length ? answer.user : null)
}

/** The test before everything that needs a user. Who is signed out is sent to the sign-in screen. */
export async function signedIn(): Promise<boolean> {
  const user = await getUser()
  if (user === null) open('/pages/personal/login')
  return !!user
}

/** The same after a tap that opens something: a slow answer is seen to be on its way. */
export const maySee = (): Promise<boolean> => during('加载中', signedIn())

export async function toTopUp(): Promise<void> {
  if (await maySee()) open('/subPages/views/aiQA/topUp')
}

/** This answer has no envelope. */
export const getBalance = (): Promise<Balance | undefined> => aiServer.get<never, Balance>('/balance/get')
