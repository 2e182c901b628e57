import { storage } from '../platform/storage'
import { type Answer, server } from './server'
import {
  clearSession,
  enterSession,
  type LoginAnswer,
  restoreSession,
  sessionTurn,
  store,
  type UserAnswer,
} from './store'

let renewal: Promise<boolean> | undefined

/**
 * Asks whether the session still holds, and renews a lost one with the user key; then tells whether there is one. Who
 * asks meanwhile waits for the same answer.
 */
export const renewSession = (): Promise<boolean> => (renewal ??= renew().finally(() => (renewal = undefined)))

/** So long a refusal waits for the renewal, in milliseconds. That can hang for its whole minute. */
const PATIENCE = 3_000

/**
 * Sends a read that needs a session. If it is refused because the session has expired, it is sent again after the renewal.
 * `ask` must change nothing.
 */
export async function inSession<T>(ask: () => Promise<T>, isRefused: (answer: T) => unknown): Promise<T> {
  const { Cookie } = store.head
  const answer = await ask()
  if (!isRefused(answer)) return answer
  await Promise.race([renewal, new Promise((done) => setTimeout(done, PATIENCE))])
  return Cookie === store.head.Cookie ? answer : inSession(ask, isRefused)
}

async function renew(): Promise<boolean> {
  const { userkey } = store.head
  const answer = await server.get<never, UserAnswer>('/get/user')
  if (!answer || answer.user) return !!answer
  const login = (await server.get('/user/uk/login')) as (LoginAnswer & { res?: string }) | undefined
  // A "success" that brings no session would cost the user the one key that he has.
  if (login?.res !== 's' || !login.data || !login.msg) return false
  // Another window has signed out or in meanwhile. Before the launch this one doesn't hear of it.
  const kept = storage.get('userkey')
  if (kept === userkey) enterSession(login)
  else if (kept) restoreSession()
  else clearSession()
  return !!kept
}

/** Signs out on the server, then here. Unless it says that this is done, the session stays. */
export async function signOut(asked: Promise<Answer | undefined> = server.post('/user/logout')) {
  const turn = sessionTurn()
  const answer = await asked
  if (answer?.res === 's' && turn === sessionTurn()) clearSession()
  return answer
}
