import { reactive, ref } from 'vue'
import { attribution } from '../platform/attribution'
import { storage, windowStorage } from '../platform/storage'
import type { Role } from './signed_in_user'

export interface User {
  id?: string | number
  uid?: string
  uname: string
  uphone?: string
  uemail?: string
  /** Certification level. Read it with `certificationKind`, because the servers use two sets of codes. */
  is_identify?: number
}

/**
 * Returns how the user is certified. Some servers send 2 for a company; others 3 or 4 for a person, 5 for a company.
 */
export function certificationKind(user: User | null | undefined): 'company' | 'person' | undefined {
  const level = user?.is_identify ?? 0
  return [2, 5].includes(level) ? 'company' : [3, 4].includes(level) ? 'person' : undefined
}

export interface UserResponse {
  user?: User | null
  id_company?: string | number
}

/** Response to a sign-in. `data`: the session id. `msg`: the user key, with which an expired session can be renewed. */
export interface LoginResponse {
  data?: string
  msg?: string
}

/** Headers of nearly every request. `userkey` is missing until the app has a user key, and empty after a sign-out. */
export interface SessionHeader {
  Cookie: string
  'X-Requested-With': string
  userkey?: string
}

const COOKIE_PREFIX = 'zolmek_zolmek='
const signedOut = (): UserResponse => ({ user: { uname: '' } })

/** State shared by all screens. `hasLogin` may be outdated: where it matters, call `askSignedInUser`. */
export const store = reactive({
  head: { Cookie: '', 'X-Requested-With': 'XMLHttpRequest' } as SessionHeader,
  hasLogin: false,
  user: signedOut(),
  roles: [] as Role[],
  /** True from when a screen sends a signed-out user to sign in until the sign-in screen closes. No code reads this. */
  tologin: false,
  /** The picture to crop. Set just before the screen `/components/cropper/cropper` opens. */
  makeSrc: undefined as File | undefined,
})

/** Number of the current session. Responses to requests of an earlier session are ignored. */
let session = 0
export const sessionNumber = () => session

export function setCookie(cookie: string): void {
  store.head.Cookie = cookie
  store.hasLogin = cookie !== '' && cookie !== COOKIE_PREFIX
}

/**
 * Id of the user whose data this window shows, and keeps in its `windowStorage`. Empty after a sign-out. The server can
 * return different ids for the same user key, so another id means another user only if the key is new too.
 */
export const windowUserId = ref('')
let ownerKey: string | undefined

function setWindowOwner(id: string): void {
  if (windowUserId.value && windowUserId.value !== id) windowStorage.clear()
  windowUserId.value = id
  ownerKey = store.head.userkey
}

export function setUser(response: UserResponse): void {
  store.user = response
  store.hasLogin = true
  if (!response.user) return
  const id = String(response.user.id ?? '')
  storage.set('userId', id)
  if (id && (!windowUserId.value || ownerKey !== store.head.userkey)) setWindowOwner(id)
}

/**
 * Clears the former user's data. The new session number makes the app ignore late responses to that user's requests.
 */
function forgetUser(): void {
  session++
  store.user = signedOut()
  store.roles = []
}

/** Continues the session that is stored on the device: copies its values into the headers of all further requests. */
export function restoreSession(): void {
  const [id, userkey] = [storage.get('userId'), storage.get('userkey')]
  store.head.Cookie = storage.get('Cookie') || store.head.Cookie
  if (!userkey) return
  store.head.userkey = userkey
  if (!id || userkey === ownerKey) return
  if (windowUserId.value && windowUserId.value !== id) forgetUser() // another window has signed in as another user
  setWindowOwner(id)
}

/** Uses and stores the session from a sign-in or from a silent renewal. */
export function saveSession({ data, msg }: LoginResponse): void {
  storage.set('Cookie', COOKIE_PREFIX + (data ?? ''))
  storage.set('userkey', msg ?? '')
  setCookie(COOKIE_PREFIX + (data ?? ''))
  store.head.userkey = msg ?? ''
}

/**
 * Starts a new session after the user has signed in. Also reports this to the service that measures the app's adverts.
 */
export function startSession(response: LoginResponse): void {
  forgetUser()
  void attribution.send('authorization')
  storage.set('userId', '') // unknown until `/get/user` has returned it
  saveSession(response)
}

/** Ends the session when the sign-in screen opens. The user key stays, so that the session can be renewed later. */
export function suspendSession(): void {
  session++
  storage.set('Cookie', COOKIE_PREFIX)
  setCookie('')
}

export function logout(): void {
  store.hasLogin = false
  store.head.Cookie = ''
  store.head.userkey = ''
  forgetUser()
  setWindowOwner('')
}

/** Signs out on this device, and deletes everything from which the session could be restored. */
export function clearSession(): void {
  logout()
  for (const key of ['Cookie', 'userkey', 'account', 'password', 'wxlogin']) storage.set(key, '')
}
