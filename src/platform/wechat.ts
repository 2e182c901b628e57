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
  /** Opens WeChat Pay with what the server's prepay answer gave. */
  pay(order: Record<string, string | number>): Promise<void>
  share(shared: SharedContent): Promise<void>
  shareProgram(card: MiniProgramCard): Promise<void>
}

/** A card in a chat that opens a mini program; who can't open it is led to the web page. */
export interface MiniProgramCard {
  title: string
  picture: string
  /** The page within the mini program. */
  path: string
  id: string
  /** 0 released, 1 for tests, 2 preview. */
  type: number
  page: string
}

/** Words, or a picture by its address. */
export interface SharedContent {
  text?: string
  picture?: string
  to: 'chat' | 'moments' | 'favourites'
}

/** WeChat. What it refuses, and what the user breaks off, is thrown as the record that WeChat reports. */
export const wechat: WechatPlugin & { available(): Promise<boolean> } = {
  /** Whether it can be spoken to from here. */
  async available() {
    if (!device.native) return isOnSandbox
    const { Capacitor } = await import('@capacitor/core')
    return Capacitor.isPluginAvailable(settings.wechatPlugin)
  },
  signIn: () =>
    ask('微信登录', (plugin) => Promise.race([plugin.signIn(), left(10)]), {
      unionid: 'sandbox-union',
      openid: 'sandbox-open',
      nickname: '微信用户',
    }),
  async pay(order) {
    await ask('微信支付', (plugin) => Promise.race([plugin.pay(order), left(30)]), undefined)
    if (isOnSandbox && !device.native) await reportPaid(String(order.prepayid))
  },
  share: (shared) => ask('微信分享', (plugin) => plugin.share(shared), undefined),
  shareProgram: (card) => ask('微信分享', (plugin) => plugin.shareProgram(card), undefined),
}

/** What is thrown when nobody knows what has happened there. */
export const NO_RESPONSE = '微信没有回应'

/**
 * Who comes back from WeChat without a word has left it there: it never answers then. Fails when he has been here for so
 * many seconds.
 */
function left(patience: number): Promise<never> {
  return new Promise((_, fail) => {
    let seconds = 0
    const watch = setInterval(() => {
      if (document.visibilityState === 'hidden' || ++seconds < patience) return
      clearInterval(watch)
      fail(new Error(NO_RESPONSE))
    }, 1_000)
  })
}

async function ask<T>(what: string, run: (plugin: WechatPlugin) => Promise<T>, played: T): Promise<T> {
  if (device.native) {
    const { registerPlugin } = await import('@capacitor/core')
    return run(registerPlugin<WechatPlugin>(settings.wechatPlugin)).catch((error: Error) => {
      throw { errMsg: error.message, ...error } // an error's message is lost when it is written out
    })
  }
  if (!isOnSandbox) throw { errMsg: '当前环境不支持微信' }
  const outcome = await chooseOutcome(what)
  if (outcome !== 'ok') throw { errMsg: outcome === 'cancel' ? '用户取消' : '微信返回失败' }
  return played
}
