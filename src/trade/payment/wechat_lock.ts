import { storage } from '../../platform/storage'
import type { Screen } from '../../shell/navigation'

/** The screen that is on its way to WeChat. No other pays meanwhile: the same thing may lie on the stack twice. */
let leading: Screen | undefined
export const isOpeningWechat = (screen: Screen): boolean => leading === screen

/** Whether none of this user's other windows is on its way there; until `ended` none sets out. */
const isAlone = (ended: Promise<void>): Promise<boolean> =>
  new Promise((tell) => {
    const hold = (turn: unknown) => {
      tell(!!turn)
      return turn ? ended : undefined
    }
    // A phone shell has one window, and a browser that keeps nothing has no locks either.
    if (!navigator.locks) return tell(true)
    navigator.locks.request(`wechat ${storage.get('userId')}`, { ifAvailable: true }, hold).catch(() => tell(true))
  })

/** Lets a screen set out for WeChat, and gives what ends its turn, as closing it does. Nothing when another one is on its way. */
export async function acquireWechatLock(screen: Screen): Promise<(() => void) | undefined> {
  if (leading) return undefined
  leading = screen
  let free = () => {}
  const ended = new Promise<void>((end) => {
    free = () => {
      if (leading === screen) leading = undefined
      end()
    }
  })
  screen.on('close', free)
  if (await isAlone(ended)) return free
  free()
  return undefined
}
