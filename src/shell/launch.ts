import { attribution } from '../platform/attribution'
import { carrierSignIn } from '../platform/carrier_sign_in'
import { device } from '../platform/device'
import { dragByMouse } from '../platform/mouse_drag'
import { push, type PushMessage } from '../platform/push'
import { storage } from '../platform/storage'
import { settings } from '../settings'
import { handleDesktopKeys } from './desktop_keys'
import { cancelDialogs, showConfirm } from './dialogs'
import { addSleepToClock } from './monotonic_clock'
import { closeOtherUsersScreens, closeSignIn, notifyScreens, openScreen, refreshTopScreen, screens } from './navigation'
import { ensureConfigLoaded } from './remote_config'
import type { PathWithoutQuery } from './routes'
import { server } from './server'
import { renewSession } from './session'
import { getuser } from './signed_in_user'
import { clearSession, restoreSession, sessionNumber } from './store'

/** Returns 1 if version `a` (such as "4.10.0") is newer than `b`, -1 if it is older, 0 if they are equal. */
export function compareVersions(a: string, b: string): 1 | 0 | -1 {
  const [left, right] = [a, b].map((text) => text.split('.').map((piece) => Number(piece) || 0)) as [number[], number[]]
  for (let n = 0; n < Math.max(left.length, right.length); n++) {
    const difference = (left[n] ?? 0) - (right[n] ?? 0)
    if (difference) return difference > 0 ? 1 : -1
  }
  return 0
}

/** Loads the version number that the app store offers. The response is plain text. */
export const askNewestVersion = () => server.text('/wandoujia/check/version')

async function checkAppUpdate(): Promise<void> {
  const offered = await askNewestVersion()
  if (offered && compareVersions(offered.trim(), await device.version()) === 1) await offerUpdate()
}

/** Asks the user whether to open the app store, which has a newer version. */
export async function offerUpdate(): Promise<void> {
  if (await showConfirm({ text: '检测到当前版本有更新，是否前往更新!', outlivesScreen: true }))
    await device.openUrl(new URL(settings.appStorePage, location.href).href)
}

/** Asks Android users to allow notifications. Never asks again, even if the app was closed without an answer. */
async function check_tzkq_qz(): Promise<void> {
  if (storage.get('choosed_tzkq97')) return
  storage.set('choosed_tzkq97', 'true')
  // Doesn't ask if the flag can't be stored, because the question would then appear at every start.
  if (device.kind !== 'android' || !storage.get('choosed_tzkq97')) return
  const allowed = await showConfirm({
    title: '"Kalvo"想给您发送通知',
    text: '"通知"可能包括提醒、声音和图标标记。这些可在"设置"中配置',
    confirm: '允许',
    cancel: '不允许',
    outlivesScreen: true,
  })
  if (allowed) await push.openSettings()
}

/** Screens that open when the user taps a push message, keyed by type of message. */
const PUSHED: Record<string, PathWithoutQuery> = {
  ENQUIRY: '/moduleIC/pages/list/offer_list',
  QUOTATION: '/moduleIC/pages/list/enquiry_list',
  ORDER: '/moduleIC/pages/list/seller_order_list',
}

const screenFor = (type: string | undefined) => (type && Object.hasOwn(PUSHED, type) ? PUSHED[type] : undefined)

export function push_jump(type: string | undefined): void {
  const path = screenFor(type)
  if (!path) return
  cancelDialogs()
  openScreen(path)
}

/**
 * Handles a push message: reloads the screens that it concerns, and shows a notification. iOS has already shown the
 * notification by itself, unless the message has no text.
 */
function received(message: PushMessage): void {
  notifyScreens(screenFor(message.payload?.type))
  if (device.kind === 'ios' && message.shown) return
  void push.notify(message)
  if (device.kind !== 'ios') void device.setBadge(1)
}

/** Clears the badge on the app's icon and renews an expired session, at the start and on each return to the app. */
function resume(): Promise<unknown> {
  void device.setBadge(0)
  return renewSession()
}

const MAX_RENEWAL_WAIT = 3_000

/**
 * Reloads the top screen when the user returns to the app. Waits for the session's renewal first: with an expired
 * session, the screen would ask the user to sign in.
 */
async function comeBack(): Promise<void> {
  restoreSession() // another window may have signed in meanwhile
  await Promise.race([resume(), new Promise((done) => setTimeout(done, MAX_RENEWAL_WAIT))])
  refreshTopScreen()
}

/**
 * Takes over the sign-in of another window, and closes the sign-in screens of this window. Not called when the other
 * window only renews its session, because the user may be resetting a password on one of these screens.
 */
async function followSignIn(): Promise<void> {
  await comeBack()
  closeSignIn()
}

/** Signs out because another window did. Otherwise this window's user key would soon sign both windows in again. */
function followSignOut(): void {
  clearSession()
  const top = screens.top()
  closeOtherUsersScreens()
  if (top === screens.top()) refreshTopScreen()
}

const USER_REFRESH = 1_500_000

/** Starts the app's background tasks, once, after the first screen has appeared. They don't wait for each other. */
export function startBackgroundTasks(): void {
  void checkAppUpdate()
  void carrierSignIn.prefetch()
  void attribution.start()
  void ensureConfigLoaded()
  void check_tzkq_qz()
  setInterval(() => void getuser(), USER_REFRESH)
  void push.listen(received, ({ type }) => push_jump(type))
  storage.watch('userkey', (key) => key || followSignOut())
  storage.watch('userId', (id) => id && void followSignIn())
  // Renews an expired session. Not if a link has opened the sign-in screen: this has ended the session on purpose, and
  // has raised `sessionNumber()`.
  if (!sessionNumber()) void resume()
  addSleepToClock()
  device.onResume(comeBack)
  addEventListener('online', () =>
    [...screens.roots(), ...screens.aboveTab()].forEach((screen) => screen.emit('online')),
  )
  dragByMouse()
  handleDesktopKeys()
}
