import { push } from '../../platform/push'
import { type Answer, server } from '../../shell/server'
import { setUser, takeOverSession, type UserAnswer } from '../../shell/store'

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
