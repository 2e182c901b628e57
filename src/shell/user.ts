import { server } from './server'
import { clearSession, enterSession, type LoginAnswer, type UserAnswer } from './store'
import { askRoles, askUser, unknown } from './who'

/** Loads the user and his roles anew. Without a user nothing changes. */
export async function getuser(): Promise<void> {
  const user = await askUser()
  if (user && user !== unknown) await askRoles()
}

let renewal: Promise<boolean> | undefined

/**
 * Asks whether the session still holds, and renews a lost one with the user key; then tells whether there is one. Who
 * asks meanwhile waits for the same answer.
 */
export const renewSession = (): Promise<boolean> => (renewal ??= renew().finally(() => (renewal = undefined)))

/** The renewal that is under way, for who must not start one. */
export const renewing = (): Promise<boolean> | undefined => renewal

async function renew(): Promise<boolean> {
  const answer = await server.get<never, UserAnswer>('/get/user')
  if (!answer || answer.user) return !!answer
  const login = (await server.get('/user/uk/login')) as (LoginAnswer & { res?: string }) | undefined
  // A "success" that brings no session would cost the user the one key that he has.
  if (login?.res !== 's' || !login.data || !login.msg) return false
  enterSession(login)
  return true
}

/** Signs out on the server, then here. Whether it did: the server may refuse. */
export async function signOut(asked = server.post('/user/logout')): Promise<boolean> {
  if ((await asked)?.res !== 's') return false
  clearSession()
  return true
}
