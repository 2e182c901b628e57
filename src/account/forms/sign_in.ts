import { push } from '../../platform/push'
import { type ApiResponse } from '../../shell/server'
import { askSignedInUser, NOT_KNOWN } from '../../shell/signed_in_user'
import { startSession } from '../../shell/store'
import { askPushClientId, savePushClientId } from '../api'

/**
 * Starts the session from the response to a sign-in, and loads the user. A failed load is repeated once, because signing in
 * again would need another verification code.
 */
export async function finishSignIn(response: ApiResponse<string>): ReturnType<typeof askSignedInUser> {
  startSession(response)
  const user = await askSignedInUser()
  return user === NOT_KNOWN ? askSignedInUser() : user
}

/** Sends the push service's id of this device to the server, unless it is already stored there. */
export async function check_cid(): Promise<void> {
  const cid = await push.clientId()
  if (!cid) return
  const known = await askPushClientId()
  if (!known || (known.res === 's' && known.data?.cid === cid)) return
  await savePushClientId(cid)
}
