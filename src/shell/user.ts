import { type Answer, server } from './server'
import { clearSession, enterSession, type LoginAnswer, sessionTurn, type UserAnswer } from './store'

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

/** Signs out on the server, then here. Unless it says that this is done, the session stays. */
export async function signOut(asked: Promise<Answer | undefined> = server.post('/user/logout')) {
  const turn = sessionTurn()
  const answer = await asked
  if (answer?.res === 's' && turn === sessionTurn()) clearSession()
  return answer
}
