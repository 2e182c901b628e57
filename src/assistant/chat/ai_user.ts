import { toast } from '../../shell/dialogs'
import { showLoadingWhile } from '../../shell/loading_indicator'
import { openScreen, type Screen, screens } from '../../shell/navigation'
import { TABS } from '../../shell/route_registry'
import { NETWORK_ERROR } from '../../shell/screen_messages'
import type { ApiResponse } from '../../shell/server'
import { retryAfterRenewal } from '../../shell/session'
import { NOT_KNOWN, type OrNotKnown, readOrNotKnown } from '../../shell/signed_in_user'
import type { User } from '../../shell/store'
import { askAiUser } from '../api'

/**
 * Returns whether a request succeeded. If it didn't, shows the user why. This is the `screen.checkSuccess` of the
 * assistant tab, for functions that have no `screen`, because they don't belong to a component.
 */
export const checkSuccess = <A extends ApiResponse>(
  response: A | undefined,
  options?: Parameters<Screen['checkSuccess']>[1],
): response is A =>
  screens
    .roots()
    .find(({ route }) => route.path === TABS.assistant)!
    .checkSuccess(response, options)

/** Returns the user who is signed in to the AI service, or `null` if nobody is. */
export async function askCurrentAiUser(): Promise<OrNotKnown<User | null>> {
  return readOrNotKnown(await askAiUser(), ({ user }) => (user && Object.keys(user).length ? user : null))
}

/**
 * Returns the signed-in user. If nobody is signed in, returns `null` and opens the sign-in screen, unless the user has
 * gone to another screen during the request.
 */
export async function askAiUserOrSignIn(): Promise<OrNotKnown<User | null>> {
  const from = screens.top()
  const user = await retryAfterRenewal(askCurrentAiUser, (user) => user === null)
  // The user has gone to another screen, where an error message would be out of place. So the result is `null` instead
  // of NOT_KNOWN, for which the callers show an error.
  if (screens.top() !== from) return user === NOT_KNOWN ? null : user
  if (user === null) openScreen('/pages/personal/login')
  return user
}

/** Returns whether the user is signed in. Otherwise opens the sign-in screen, or shows an error if no response came. */
export async function requireSignIn(): Promise<boolean> {
  const user = await askAiUserOrSignIn()
  if (user === NOT_KNOWN) toast(NETWORK_ERROR)
  return user !== NOT_KNOWN && user !== null
}

/** Like `requireSignIn`, but shows the loading indicator. For taps that open another screen. */
export const requireSignInWithLoading = (): Promise<boolean> => showLoadingWhile('加载中', requireSignIn())
