import { storage } from '../../platform/storage'
import type { Screen } from '../../shell/navigation'

/** The screen that is opening WeChat to pay. No other screen pays meanwhile: the same purchase can be on the stack twice. */
let lockHolder: Screen | undefined
export const isOpeningWechat = (screen: Screen): boolean => lockHolder === screen

/** Locks out this user's other browser windows until `released` resolves. Returns false if one of them has the lock. */
const acquireWindowLock = (released: Promise<void>): Promise<boolean> =>
  new Promise((resolve) => {
    const onLock = (lock: unknown) => {
      resolve(!!lock)
      return lock ? released : undefined
    }
    // The app on a phone has a single window. Browsers that block storage have no locks: paying works there without one.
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
