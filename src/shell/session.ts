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
 * Checks whether the session is valid, and renews an expired one with the user key. Returns whether there is a valid
 * session. Simultaneous calls share one check.
 */
export const renewSession = (): Promise<boolean> => (renewal ??= renew().finally(() => (renewal = undefined)))

/** How long a refused request waits for the renewal of the session at most, in ms. The renewal can take a minute. */
const MAX_WAIT = 3_000

/**
 * Sends a request that needs a session. If it is refused because the session has expired, it is sent again after the
 * renewal. So `ask` must not change any data.
 */
export async function retryAfterRenewal<T>(ask: () => Promise<T>, isRefused: (answer: T) => unknown): Promise<T> {
  const { Cookie } = store.head
  const answer = await ask()
  if (!isRefused(answer)) return answer
  await Promise.race([renewal, new Promise((done) => setTimeout(done, MAX_WAIT))])
  return Cookie === store.head.Cookie ? answer : retryAfterRenewal(ask, isRefused)
}

async function renew(): Promise<boolean> {
  const { userkey } = store.head
  const response = await server.get<never, UserResponse>('/get/user')
  if (!response || response.user) return !!response
  const login = (await server.get('/user/uk/login')) as (LoginResponse & { res?: string }) | undefined
  // A successful response without session data must not be saved: it would delete the user key, which the app needs to
  // renew the session.
  if (login?.res !== 's' || !login.data || !login.msg) return false
  // If another window has signed in or out during the renewal, this window takes over that session, or signs out too.
  // Later, `startBackgroundTasks` watches the storage for this, but it may not have run yet.
  const storedKey = storage.get('userkey')
  if (storedKey === userkey) saveSession(login)
  else if (storedKey) restoreSession()
  else clearSession()
  return !!storedKey
}

/** Signs out on the server, then on this device. If the server doesn't confirm it, the session stays. */
export async function signOut(asked: Promise<ApiResponse | undefined> = server.post('/user/logout')) {
  const session = sessionNumber()
  const response = await asked
  if (response?.res === 's' && session === sessionNumber()) clearSession()
  return response
}
