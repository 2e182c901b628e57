import { push } from '../../platform/push'
import { type ApiResponse } from '../../shell/server'
import { askSignedInUser, NOT_KNOWN } from '../../shell/signed_in_user'
import { startSession } from '../../shell/store'
import { askPushClientId, savePushClientId } from '../api'

/**
 * Takes over the session of a login answer, and asks whose it is: twice if need be, for whoever had to sign in again would
 * need another code.
 */
export async function finishSignIn(response: ApiResponse<string>): ReturnType<typeof askSignedInUser> {
  startSession(response)
  const user = await askSignedInUser()
  return user === NOT_KNOWN ? askSignedInUser() : user
}

/** Tells the server under which name the push service knows this device, unless it already does. */
export async function check_cid(): Promise<void> {
  const cid = await push.clientId()
  if (!cid) return
  const known = await askPushClientId()
  if (!known || (known.res === 's' && known.data?.cid === cid)) return
  await savePushClientId(cid)
}
