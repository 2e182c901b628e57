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
  /** Read it with `certificationKind`. */
  is_identify?: number
}

/** Two codings are about: one knows only companies (2), the other people (3, 4) and companies (5). */
export function certificationKind(user: User | null | undefined): 'company' | 'person' | undefined {
  const level = user?.is_identify ?? 0
  return [2, 5].includes(level) ? 'company' : [3, 4].includes(level) ? 'person' : undefined
}

export interface UserResponse {
  user?: User | null
  id_company?: string | number
}

/** The answer of every sign-in: the session id in `data`, the user key in `msg`. */
export interface LoginResponse {
  data?: string
  msg?: string
}

/** The header of nearly every request. `userkey` is not sent at all until it has been set once. */
export interface SessionHeader {
  Cookie: string
  'X-Requested-With': string
  userkey?: string
}

const LINE = 'zolmek_zolmek='
const nobody = (): UserResponse => ({ user: { uname: '' } })

/** What outlives single screens. `hasLogin` proves nothing: who must know asks `/get/user`. */
export const store = reactive({
  head: { Cookie: '', 'X-Requested-With': 'XMLHttpRequest' } as SessionHeader,
  hasLogin: false,
  user: nobody(),
  roles: [] as Role[],
  /** A screen has sent a signed-out user to the mine tab. */
  tologin: false,
  /** The picture to be cut: set just before `/components/cropper/cropper` opens. */
  makeSrc: undefined as File | undefined,
})

/** Counts the sessions. An answer that was asked under an earlier one changes nothing. */
let turn = 0
export const sessionNumber = () => turn

export function setCookie(line: string): void {
  store.head.Cookie = line
  store.hasLogin = line !== '' && line !== LINE
}

/**
 * To whom this window belongs, with its screens and what they leave for each other; to nobody after a sign-out. Only another
 * user key makes it somebody else's: with the same one `/get/user` can answer odd ids.
 */
export const windowUserId = ref('')
let ownKey: string | undefined

function belongTo(id: string): void {
  if (windowUserId.value && windowUserId.value !== id) windowStorage.clear()
  windowUserId.value = id
  ownKey = store.head.userkey
}

export function setUser(response: UserResponse): void {
  store.user = response
  store.hasLogin = true
  if (!response.user) return
  const id = String(response.user.id ?? '')
  storage.set('userId', id)
  if (id && (!windowUserId.value || ownKey !== store.head.userkey)) belongTo(id)
}

/** What was known of somebody never stands beside the next one's. */
function forgetUser(): void {
  turn++
  store.user = nobody()
  store.roles = []
}

/** Puts the session that the device has kept into the header; what it has not kept leaves the header as it is. */
export function restoreSession(): void {
  const [id, userkey] = [storage.get('userId'), storage.get('userkey')]
  store.head.Cookie = storage.get('Cookie') || store.head.Cookie
  if (!userkey) return
  store.head.userkey = userkey
  if (!id || userkey === ownKey) return
  if (windowUserId.value && windowUserId.value !== id) forgetUser() // another window has signed in as somebody else
  belongTo(id)
}

/** Enters the session of a login answer, whether a sign-in gave it or a silent renewal. */
export function saveSession({ data, msg }: LoginResponse): void {
  storage.set('Cookie', LINE + (data ?? ''))
  storage.set('userkey', msg ?? '')
  setCookie(LINE + (data ?? ''))
  store.head.userkey = msg ?? ''
}

/** After a sign-in by the user: the session is a new one, and the attribution service hears of it. */
export function startSession(response: LoginResponse): void {
  forgetUser()
  void attribution.send('authorization')
  storage.set('userId', '') // nobody knows yet who it is
  saveSession(response)
}

/** The sign-in screen opens: the session is left here, while the user key stays and can renew it. */
export function suspendSession(): void {
  turn++
  storage.set('Cookie', LINE)
  setCookie('')
}

export function logout(): void {
  store.hasLogin = false
  store.head.Cookie = ''
  store.head.userkey = ''
  forgetUser()
  belongTo('')
}

/** After a sign-out nothing is left from which the session could be restored. */
export function clearSession(): void {
  logout()
  for (const key of ['Cookie', 'userkey', 'account', 'password', 'wxlogin']) storage.set(key, '')
}
