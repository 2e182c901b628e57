import { storage } from '../../platform/storage'
import type { Screen } from '../../shell/navigation'

/** The screen that is opening WeChat Pay. No other screen may pay meanwhile: two open screens can sell the same item. */
let lockHolder: Screen | undefined
export const isOpeningWechat = (screen: Screen): boolean => lockHolder === screen

/** Prevents payments in this user's other browser windows until `released` resolves. Returns false if one is paying. */
const acquireWindowLock = (released: Promise<void>): Promise<boolean> =>
  new Promise((resolve) => {
    const onLock = (lock: unknown) => {
      resolve(!!lock)
      return lock ? released : undefined
    }
    // Without browser locks, the user can pay all the same: the phone app has only one window, and browsers that block
    // storage don't offer locks.
    if (!navigator.locks) return resolve(true)
    navigator.locks.request(`wechat ${storage.get('userId')}`, { ifAvailable: true }, onLock).catch(() => resolve(true))
  })

/**
 * Locks WeChat payments for this screen, until it closes or calls the returned function. Returns `undefined` if another
 * screen or window has the lock.
 */
export async function acquireWechatLock(screen: Screen): Promise<(() => void) | undefined> {
  if (lockHolder) return undefined
  lockHolder = screen
  let release = () => {}
  const released = new Promise<void>((resolveReleased) => {
    release = () => {
      if (lockHolder === screen) lockHolder = undefined
      resolveReleased()
    }
  })
  screen.on('close', release)
  if (await acquireWindowLock(released)) return release
  release()
  return undefined
}
