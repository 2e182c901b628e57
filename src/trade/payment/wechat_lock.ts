import { storage } from '../../platform/storage'
import type { Screen } from '../../shell/navigation'

/**
 * The screen that is opening WeChat Pay. Until it has finished, no other screen may open it: two open screens can sell
 * the same item, and the user would pay twice.
 */
let lockHolder: Screen | undefined
export const isOpeningWechat = (screen: Screen): boolean => lockHolder === screen

/** Locks payments in the user's other windows until `released` resolves. Returns false if one of them is paying. */
const acquireWindowLock = (released: Promise<void>): Promise<boolean> =>
  new Promise((resolve) => {
    const onLock = (lock: unknown) => {
      resolve(!!lock)
      return lock ? released : undefined
    }
    // If `navigator.locks` is missing, the user can pay without a lock: the phone app has only one window, and browsers
    // that block storage don't offer locks.
    if (!navigator.locks) return resolve(true)
    navigator.locks.request(`wechat ${storage.get('userId')}`, { ifAvailable: true }, onLock).catch(() => resolve(true))
  })

/**
 * Lets only this screen pay through WeChat, until it closes or calls the returned function. Returns `undefined` if
 * another screen or window is paying.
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
