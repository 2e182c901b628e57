import { push } from '../../platform/push'
import { type Answer } from '../../shell/server'
import { takeOverSession } from '../../shell/store'
import { askUser, unknown } from '../../shell/who'
import { askDevice, tellDevice } from '../api'

/**
 * Takes over the session of a login answer, and asks whose it is: twice if need be, for whoever had to sign in again would
 * need another code.
 */
export async function enter(answer: Answer<string>): ReturnType<typeof askUser> {
  takeOverSession(answer)
  const user = await askUser()
  return user === unknown ? askUser() : user
}

/** Tells the server under which name the push service knows this device, unless it already does. */
export async function check_cid(): Promise<void> {
  const cid = await push.clientId()
  if (!cid) return
  const known = await askDevice()
  if (!known || (known.res === 's' && known.data?.cid === cid)) return
  await tellDevice(cid)
}
