import { push } from '../../platform/push'
import { type Answer, server } from '../../shell/server'
import { takeOverSession } from '../../shell/store'
import { askUser } from '../../shell/who'

/** Takes over the session of a login answer, and asks whose it is. */
export function enter(answer: Answer<string>): ReturnType<typeof askUser> {
  takeOverSession(answer)
  return askUser()
}

/** Tells the server under which name the push service knows this device, unless it already does. */
export async function check_cid(): Promise<void> {
  const cid = await push.clientId()
  if (!cid) return
  const known = await server.get<{ cid?: string }>('/getui/get')
  if (!known || (known.res === 's' && known.data?.cid === cid)) return
  await server.post('/getui/add/update', { cid })
}
