import { push } from '../../platform/push'
import { type ApiResponse } from '../../shell/server'
import { askSignedInUser, NOT_KNOWN } from '../../shell/signed_in_user'
import { startSession } from '../../shell/store'
import { askPushClientId, savePushClientId } from '../api'

/**
 * Starts the session from the response to a sign-in, and loads the user's data. If loading fails, it is tried once
 * more: otherwise the user would have to sign in again, with another verification code.
 */
export async function finishSignIn(response: ApiResponse<string>): ReturnType<typeof askSignedInUser> {
  startSession(response)
  const user = await askSignedInUser()
  return user === NOT_KNOWN ? askSignedInUser() : user
}

/** Sends the id of this device to the server, which needs it for push messages. Skipped if the server has the id. */
export async function check_cid(): Promise<void> {
  const cid = await push.clientId()
  if (!cid) return
  const known = await askPushClientId()
  if (!known || (known.res === 's' && known.data?.cid === cid)) return
  await savePushClientId(cid)
}
