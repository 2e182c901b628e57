import { watch } from 'vue'
import { device } from '../platform/device'
import { storage } from '../platform/storage'
import { showConfirm } from './dialogs'
import { openScreen, screens } from './navigation'
import { ensureAllRegistered } from './route_registry'
import type { PathWithoutQuery } from './routes'

const AGREED = 'privacy_agreed'

/**
 * Asks for consent to the user agreement and the privacy policy. Android app stores require this before the app sends
 * any user data. If the user declines, quits the app and returns false.
 */
export async function requireConsent(): Promise<boolean> {
  while (!storage.get(AGREED)) {
    let documentPath: PathWithoutQuery | undefined
    const openAfterwards = (path: PathWithoutQuery) => () => void (documentPath = path)
    const agreed = await showConfirm({
      title: '用户协议和隐私声明',
      text: '请先阅读《用户服务协议》和《隐私声明》，了解我们如何收集、使用和保护您的信息。同意后即可开始使用Kalvo。',
      links: {
        '《用户服务协议》': openAfterwards('/subPages/views/personal/protocol'),
        '《隐私声明》': openAfterwards('/subPages/views/personal/statement'),
      },
      confirm: '同意',
      cancel: '不同意',
    })
    if (agreed) storage.set(AGREED, 'true')
    else if (documentPath) await showUntilLeft(documentPath)
    else {
      void device.quit()
      return false
    }
  }
  return true
}

/** Opens a screen, and waits until the user has left it. */
async function showUntilLeft(path: PathWithoutQuery): Promise<void> {
  await ensureAllRegistered()
  openScreen(path)
  await new Promise<void>((done) => {
    const stop = watch(screens.top, () => {
      stop()
      done()
    })
  })
}
