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

/** 1 when the dotted version `a` is newer than `b`, -1 when it is older, 0 when they are the same. */
export function compareVersions(a: string, b: string): 1 | 0 | -1 {
  const [left, right] = [a, b].map((text) => text.split('.').map((piece) => Number(piece) || 0)) as [number[], number[]]
  for (let n = 0; n < Math.max(left.length, right.length); n++) {
    const difference = (left[n] ?? 0) - (right[n] ?? 0)
    if (difference) return difference > 0 ? 1 : -1
  }
  return 0
}

/** The version that the app store offers, as a bare text. */
export const askNewestVersion = () => server.text('/wandoujia/check/version')

async function checkAppUpdate(): Promise<void> {
  const offered = await askNewestVersion()
  if (offered && compareVersions(offered.trim(), await device.version()) === 1) await offerUpdate()
}

/** Asks whether to fetch the newer version from the app store. */
export async function offerUpdate(): Promise<void> {
  if (await showConfirm({ text: '检测到当前版本有更新，是否前往更新!', outlivesScreen: true }))
    await device.openUrl(new URL(settings.appStorePage, location.href).href)
}

/** Once per installation, whatever the answer and even when the app is closed before it. */
async function check_tzkq_qz(): Promise<void> {
  if (storage.get('choosed_tzkq97')) return
  storage.set('choosed_tzkq97', 'true')
  if (device.kind !== 'android' || !storage.get('choosed_tzkq97')) return // what can't be kept would be asked at every start
  const allowed = await showConfirm({
    title: '"Kalvo"想给您发送通知',
    text: '"通知"可能包括提醒、声音和图标标记。这些可在"设置"中配置',
    confirm: '允许',
    cancel: '不允许',
    outlivesScreen: true,
  })
  if (allowed) await push.openSettings()
}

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

/** Android leaves every message to the app; iOS shows its own and passes on only those without a text. */
function received(message: PushMessage): void {
  notifyScreens(screenFor(message.payload?.type))
  if (device.kind === 'ios' && message.shown) return
  void push.notify(message)
  if (device.kind !== 'ios') void device.setBadge(1)
}

/** The launch, and each return to the foreground. Ends when it is clear who is there. */
function resume(): Promise<unknown> {
  void device.setBadge(0)
  return renewSession()
}

const PATIENCE = 3_000

/** The screen on top looks again, but not with a session that is just being renewed: it would ask for a sign-in. */
async function comeBack(): Promise<void> {
  restoreSession() // at the start this came first of all
  await Promise.race([resume(), new Promise((done) => setTimeout(done, PATIENCE))])
  refreshTopScreen()
}

/** Another window has signed in. Who only has his session renewed keeps the form in which he changes his account. */
async function followSignIn(): Promise<void> {
  await comeBack()
  closeSignIn()
}

/** Another window has signed out. This one follows, or its user key would soon sign both in again. */
function followSignOut(): void {
  clearSession()
  const top = screens.top()
  closeOtherUsersScreens()
  if (top === screens.top()) refreshTopScreen()
}

const USER_REFRESH = 1_500_000

/** Once per process, when the first screen stands. Nothing here waits for an answer before the next step starts. */
export function launch(): void {
  void checkAppUpdate()
  void carrierSignIn.prefetch()
  void attribution.start()
  void ensureConfigLoaded()
  void check_tzkq_qz()
  setInterval(() => void getuser(), USER_REFRESH)
  void push.listen(received, ({ type }) => push_jump(type))
  storage.watch('userkey', (key) => key || followSignOut())
  storage.watch('userId', (id) => id && void followSignIn())
  if (!sessionNumber()) void resume() // an address may have led straight to the sign-in, which left the session
  addSleepToClock()
  device.onResume(comeBack)
  addEventListener('online', () =>
    [...screens.roots(), ...screens.aboveTab()].forEach((screen) => screen.emit('online')),
  )
  dragByMouse()
  handleDesktopKeys()
}
