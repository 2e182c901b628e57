import { push } from '../platform/push'
import { type Answer, type Options, server } from '../shell/server'
import { setUser, takeOverSession, type UserAnswer } from '../shell/store'

/** Whether somebody is registered with this number: "1" yes, "0" no, "2" no, but not quite unknown either. */
export const mobileExists = (phone: string, options: Options = { header: 'none' }) =>
  server.get<string>(`/user/mobile/exist/${encodeURIComponent(phone)}`, {}, options)

/** Takes over the session of a login answer and loads its user. Nothing when the user could not be loaded. */
export async function enter(answer: Answer<string>): Promise<UserAnswer | undefined> {
  takeOverSession(answer)
  const user = await server.get<never, UserAnswer>('/get/user')
  if (user) setUser(user)
  return user
}

/** Tells the server under which name the push service knows this device, unless it already does. */
export async function check_cid(): Promise<void> {
  const cid = await push.clientId()
  if (!cid) return
  const known = await server.get<{ cid?: string }>('/getui/get')
  if (!known || (known.res === 's' && known.data?.cid === cid)) return
  await server.post('/getui/add/update', { cid })
}
