import { watch } from 'vue'
import { device } from '../platform/device'
import { storage } from '../platform/storage'
import { showConfirm } from './dialogs'
import { openScreen, screens } from './navigation'
import { whenAllRegistered } from './route_registry'
import type { PathWithoutQuery } from './routes'

const AGREED = 'privacy_agreed'

/** Android's stores want a user asked before the app tells anybody of him. Whether he has agreed; who doesn't, leaves. */
export async function requireConsent(): Promise<boolean> {
  while (!storage.get(AGREED)) {
    let wanted: PathWithoutQuery | undefined
    const read = (path: PathWithoutQuery) => () => void (wanted = path)
    const agreed = await showConfirm({
      title: '用户协议和隐私声明',
      text: '请先阅读《用户服务协议》和《隐私声明》，了解我们如何收集、使用和保护您的信息。同意后即可开始使用Kalvo。',
      links: {
        '《用户服务协议》': read('/subPages/views/personal/protocol'),
        '《隐私声明》': read('/subPages/views/personal/statement'),
      },
      confirm: '同意',
      cancel: '不同意',
    })
    if (agreed) storage.set(AGREED, 'true')
    else if (wanted) await visit(wanted)
    else {
      void device.quit()
      return false
    }
  }
  return true
}

/** Opens a screen, and waits until something else is on top. */
async function visit(path: PathWithoutQuery): Promise<void> {
  await whenAllRegistered()
  openScreen(path)
  await new Promise<void>((done) => {
    const stop = watch(screens.top, () => {
      stop()
      done()
    })
  })
}
