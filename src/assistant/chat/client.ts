import { during } from '../../shell/loading'
import { open, type Screen, screens } from '../../shell/navigation'
import { toast } from '../../shell/over'
import { TABS } from '../../shell/registry'
import type { Answer } from '../../shell/server'
import { LOST } from '../../shell/speaking'
import type { User } from '../../shell/store'
import { inSession } from '../../shell/user'
import { type Known, known, unknown } from '../../shell/who'
import { askAiUser } from '../api'

/** `screen.took` of the tab, for what works on it without being a part of its page. */
export const took = <A extends Answer>(answer: A | undefined, judging?: Parameters<Screen['took']>[1]): answer is A =>
  screens
    .roots()
    .find(({ route }) => route.path === TABS.assistant)!
    .took(answer, judging)

/** Who is signed in at the AI service; `null` is nobody. */
export async function askWho(): Promise<Known<User | null>> {
  return known(await askAiUser(), ({ user }) => (user && Object.keys(user).length ? user : null))
}

/** The same before what needs a user: who is signed out is led to the sign-in, unless he has gone elsewhere meanwhile. */
export async function askWhoOrSignIn(): Promise<Known<User | null>> {
  const from = screens.top()
  const user = await inSession(askWho, (user) => user === null)
  if (screens.top() !== from) return user === unknown ? null : user // elsewhere he isn't told that nobody knows
  if (user === null) open('/pages/personal/login')
  return user
}

/** The test that a tap begins with. */
export async function signedIn(): Promise<boolean> {
  const user = await askWhoOrSignIn()
  if (user === unknown) toast(LOST)
  return user !== unknown && user !== null
}

/** The same for a tap that opens another screen: a slow answer is seen to be on its way. */
export const maySee = (): Promise<boolean> => during('加载中', signedIn())
