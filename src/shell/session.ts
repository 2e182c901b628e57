import { storage } from '../platform/storage'
import { type ApiResponse, server } from './server'
import {
  clearSession,
  type LoginResponse,
  restoreSession,
  saveSession,
  sessionNumber,
  store,
  type UserResponse,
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
export async function retryAfterRenewal<T>(ask: () => Promise<T>, isRefused: (answer: T) => unknown): Promise<T> {
  const { Cookie } = store.head
  const answer = await ask()
  if (!isRefused(answer)) return answer
  await Promise.race([renewal, new Promise((done) => setTimeout(done, PATIENCE))])
  return Cookie === store.head.Cookie ? answer : retryAfterRenewal(ask, isRefused)
}

async function renew(): Promise<boolean> {
  const { userkey } = store.head
  const response = await server.get<never, UserResponse>('/get/user')
  if (!response || response.user) return !!response
  const login = (await server.get('/user/uk/login')) as (LoginResponse & { res?: string }) | undefined
  // A "success" that brings no session would cost the user the one key that he has.
  if (login?.res !== 's' || !login.data || !login.msg) return false
  // Another window has signed out or in meanwhile. Before the launch this one doesn't hear of it.
  const kept = storage.get('userkey')
  if (kept === userkey) saveSession(login)
  else if (kept) restoreSession()
  else clearSession()
  return !!kept
}

/** Signs out on the server, then here. Unless it says that this is done, the session stays. */
export async function signOut(asked: Promise<ApiResponse | undefined> = server.post('/user/logout')) {
  const turn = sessionNumber()
  const response = await asked
  if (response?.res === 's' && turn === sessionNumber()) clearSession()
  return response
}
