import { type InjectionKey, nextTick } from 'vue'
import { type DialogOptions, showConfirm, toast } from './dialogs'
import { type ApiResponse, errorTextOf } from './server'

/** A line of the message banner: way 1 success, 2 refusal, 3 error. */
export interface BannerMessage {
  mes?: string
  way?: number | string
}

/** What the banner has said, and when. */
interface Told extends BannerMessage {
  way: 1 | 2 | 3
  at: number
}

/** So long the banner stands, in milliseconds. */
export const BANNER_MS = 9_900

/** So long a refusal may stand in the banner, in milliseconds, before it counts as read. */
const UNREAD = 3_000

/** Said when a tap's request got no answer. */
export const NETWORK_ERROR = '网络出错，请重试'

export interface FailureOptions {
  show?: (text: string, way: 2 | 3) => unknown
  textIfLost?: string
}

/** Whether the part of the page on which a component stands is the one that shows. What stands in a popup is on no page. */
export const isOnShownPageKey: InjectionKey<() => boolean> = Symbol('in sight')

/**
 * How a screen speaks to its user: what went well or wrong is told once, where he can read it. That is in the banner, unless
 * a face on the page says it already; and who has gone on finds it when he comes back.
 */
export abstract class ScreenMessages {
  /** Whether its user looks at it, and how much lies over the page and dims it. */
  abstract readonly state: { shown: boolean; popups: number }
  protected closed = false
  abstract on(event: 'show', run: () => unknown): () => void
  /** A change has come to its end after this screen: what its user has gone back to was read before that. */
  protected abstract onLateSuccess(): void

  /** Set by the message banner of the frame at the top of the screen. */
  frame?: { cmfToast(message: BannerMessage): void; cmfToastHide(): void; says?(): BannerMessage | undefined }

  /** What the banner has said last. */
  lastMessage?: Told
  /** A refusal of the servers: the screen may give way before anybody has read it. */
  private refused?: Told

  /** What the faces on its page say. */
  private readonly placeholderErrors: string[] = []

  /** A face says why something failed: the banner needn't. Gives a function that ends it. */
  placeholderShows(why: string): () => void {
    this.placeholderErrors.push(why)
    if (this.lastMessage?.mes === why && !this.state.popups) this.clearMessage(this.lastMessage)
    return () => void this.placeholderErrors.splice(this.placeholderErrors.indexOf(why), 1)
  }

  /** A line in the message banner: way 1 success, 2 refusal, 3 error. */
  showBanner(mes: string | undefined, way: 1 | 2 | 3 = 2): void {
    if (this.closed) return
    const message = { mes, way, at: Date.now() }
    this.lastMessage = message
    if (this.frame) this.frame.cmfToast(message)
    else if (this.state.shown) toast(mes || '未知提示')
    else this.tellFirst(message)
  }

  /** What it tells as soon as it can be read, unless that has been taken back by then. */
  private tellFirst(message: Told): void {
    this.lastMessage = message
    const off = this.on('show', () => {
      off()
      if (this.lastMessage === message) this.showBanner(message.mes, message.way)
    })
  }

  /** The screen that takes its place tells what nobody can have read here. */
  protected handOverError(next: ScreenMessages): void {
    if (this.refused && Date.now() - this.refused.at < UNREAD) next.tellFirst(this.refused)
  }

  /** Takes away what went wrong before, when that is tried again; unless the banner has gone on to something else. */
  clearMessage(message: BannerMessage | undefined): void {
    if (!message || message !== this.lastMessage || message.way === 1) return
    this.lastMessage = this.refused = undefined
    this.frame?.cmfToastHide()
  }

  /** Tells why something could not be read, unless that stands there already: one cause can refuse several loads. */
  async showLoadError(mes: string): Promise<BannerMessage | undefined> {
    await nextTick()
    const stands = this.lastMessage?.mes === mes && Date.now() - this.lastMessage.at < BANNER_MS
    if (stands || (!this.state.popups && this.placeholderErrors.includes(mes))) return undefined
    this.showBanner(mes)
    return this.lastMessage
  }

  /**
   * Whether the server did what a tap asked for. Every tap reads its answer here: when it did not, the user is told why,
   * once, and the tap stops. `show` tells it elsewhere than in the banner; `textIfLost` are words of the screen's own for no
   * answer at all.
   */
  checkSuccess<A extends ApiResponse>(
    response: A | undefined,
    { show = (text, way) => this.showBanner(text, way), textIfLost = NETWORK_ERROR }: FailureOptions = {},
  ): response is A {
    const done = response?.res === 's'
    // Who has left the screen is not told about it, and answers of a former session are none.
    if (this.closed && done) this.onLateSuccess()
    if (this.closed || done) return done
    // Who has gone on to another screen finds it in the banner when he comes back, and not over that one.
    if (!this.state.shown) show = (text, way) => this.showBanner(text, way)
    if (!response) show(textIfLost, 3)
    else {
      const mes = errorTextOf(response)
      show(mes, 2)
      if (this.lastMessage?.mes === mes) this.refused = this.lastMessage
    }
    return false
  }

  /**
   * Asks in a dialog after something has been waited for. Who has gone on to another screen meanwhile is not asked there:
   * that is a no.
   */
  async showConfirm(question: DialogOptions | string): Promise<boolean> {
    return this.state.shown && (await showConfirm(question))
  }
}
