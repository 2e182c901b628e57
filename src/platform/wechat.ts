import { isOnSandbox, settings } from '../settings'
import { device } from './device'
import { chooseOutcome, reportPaid } from './sandbox_services'

export interface WechatUser {
  unionid: string
  openid: string
  nickname: string
}

interface WechatPlugin {
  signIn(): Promise<WechatUser>
  /** Opens WeChat Pay. `order`: the payment data from the server's prepay response. */
  pay(order: Record<string, string | number>): Promise<void>
  share(shared: SharedContent): Promise<void>
  shareProgram(card: MiniProgramCard): Promise<void>
}

/** A chat message that opens a mini program (an app inside WeChat) or, if that isn't possible, the web page `page`. */
export interface MiniProgramCard {
  title: string
  picture: string
  /** Path of the page to open inside the mini program. */
  path: string
  id: string
  /** Version of the mini program: 0 for the released one, 1 for the test version, 2 for the preview. */
  type: number
  page: string
}

/** Content to share on WeChat: a text, or the URL of a picture. */
export interface SharedContent {
  text?: string
  picture?: string
  to: 'chat' | 'moments' | 'favourites'
}

/**
 * WeChat sign-in, payment and sharing. If WeChat refuses or the user cancels, these functions throw an object with the
 * reason in `errMsg`.
 */
export const wechat: WechatPlugin & { available(): Promise<boolean> } = {
  /** Returns whether WeChat can be used: the phone app needs its plugin, a browser needs the sandbox. */
  async available() {
    if (!device.native) return isOnSandbox
    const { Capacitor } = await import('@capacitor/core')
    return Capacitor.isPluginAvailable(settings.wechatPlugin)
  },
  signIn: () =>
    callWechat('微信登录', (plugin) => Promise.race([plugin.signIn(), foregroundTimeout(10)]), {
      unionid: 'sandbox-union',
      openid: 'sandbox-open',
      nickname: '微信用户',
    }),
  async pay(order) {
    await callWechat('微信支付', (plugin) => Promise.race([plugin.pay(order), foregroundTimeout(30)]), undefined)
    if (isOnSandbox && !device.native) await reportPaid(String(order.prepayid))
  },
  share: (shared) => callWechat('微信分享', (plugin) => plugin.share(shared), undefined),
  shareProgram: (card) => callWechat('微信分享', (plugin) => plugin.shareProgram(card), undefined),
}

/** Error message if WeChat didn't respond. It is then unknown whether the action, such as a payment, succeeded. */
export const NO_RESPONSE = '微信没有回应'

/**
 * Rejects after the app has been in the foreground for `limit` seconds. Without this, a user who leaves WeChat by
 * switching apps would wait for ever, because WeChat then never responds.
 */
function foregroundTimeout(limit: number): Promise<never> {
  return new Promise((_, fail) => {
    let seconds = 0
    const watch = setInterval(() => {
      if (document.visibilityState === 'hidden' || ++seconds < limit) return
      clearInterval(watch)
      fail(new Error(NO_RESPONSE))
    }, 1_000)
  })
}

async function callWechat<T>(action: string, run: (plugin: WechatPlugin) => Promise<T>, sandboxResult: T): Promise<T> {
  if (device.native) {
    const { registerPlugin } = await import('@capacitor/core')
    return run(registerPlugin<WechatPlugin>(settings.wechatPlugin)).catch((error: Error) => {
      throw { errMsg: error.message, ...error } // JSON.stringify leaves out the `message` of an Error
    })
  }
  if (!isOnSandbox) throw { errMsg: '当前环境不支持微信' }
  const outcome = await chooseOutcome(action)
  if (outcome !== 'ok') throw { errMsg: outcome === 'cancel' ? '用户取消' : '微信返回失败' }
  return sandboxResult
}
