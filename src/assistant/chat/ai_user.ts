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

/** `screen.checkSuccess` of the tab, for what works on it without being a part of its page. */
export const checkSuccess = <A extends ApiResponse>(
  response: A | undefined,
  judging?: Parameters<Screen['checkSuccess']>[1],
): response is A =>
  screens
    .roots()
    .find(({ route }) => route.path === TABS.assistant)!
    .checkSuccess(response, judging)

/** Who is signed in at the AI service; `null` is nobody. */
export async function askCurrentAiUser(): Promise<OrNotKnown<User | null>> {
  return readOrNotKnown(await askAiUser(), ({ user }) => (user && Object.keys(user).length ? user : null))
}

/** The same before what needs a user: who is signed out is led to the sign-in, unless he has gone elsewhere meanwhile. */
export async function askAiUserOrSignIn(): Promise<OrNotKnown<User | null>> {
  const from = screens.top()
  const user = await retryAfterRenewal(askCurrentAiUser, (user) => user === null)
  if (screens.top() !== from) return user === NOT_KNOWN ? null : user // elsewhere he isn't told that nobody knows
  if (user === null) openScreen('/pages/personal/login')
  return user
}

/** The test that a tap begins with. */
export async function requireSignIn(): Promise<boolean> {
  const user = await askAiUserOrSignIn()
  if (user === NOT_KNOWN) toast(NETWORK_ERROR)
  return user !== NOT_KNOWN && user !== null
}

/** The same for a tap that opens another screen: a slow answer is seen to be on its way. */
export const requireSignInWithLoading = (): Promise<boolean> => showLoadingWhile('加载中', requireSignIn())
