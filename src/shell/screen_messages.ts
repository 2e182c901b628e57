import { type InjectionKey, nextTick } from 'vue'
import { type DialogOptions, showConfirm, toast } from './dialogs'
import { type ApiResponse, errorTextOf } from './server'

/**
 * A message in the banner below the title bar. `way`: 1 for success, 2 for a refusal by the server, 3 for other errors.
 */
export interface BannerMessage {
  mes?: string
  way?: number | string
}

/** `at`: when the message was shown, in ms since 1970. */
interface ShownMessage extends BannerMessage {
  way: 1 | 2 | 3
  at: number
}

/** How long the banner shows a message, in ms. */
export const BANNER_MS = 9_900

/** An error message from a server counts as unread if it was shown for less than this time, in ms. */
const UNREAD = 3_000

/** Error message for a tap whose request got no response. */
export const NETWORK_ERROR = '网络出错，请重试'

export interface FailureOptions {
  show?: (text: string, way: 2 | 3) => unknown
  textIfLost?: string
}

/**
 * Injection key of a function that tells whether a component is visible on the page: not on a hidden tab, and not in a
 * popup. The banner doesn't repeat an error that a placeholder already shows on the page.
 */
export const isOnShownPageKey: InjectionKey<() => boolean> = Symbol('in sight')

/**
 * Shows a screen's success and error messages. Each appears once: in the screen's banner, unless a placeholder on the
 * page already shows the same text. Messages of a covered screen never appear over the screen that the user is on.
 */
export abstract class ScreenMessages {
  /** `shown`: this is the top screen. `popups`: number of open popups that dim it. */
  abstract readonly state: { shown: boolean; popups: number }
  protected closed = false
  abstract on(event: 'show', run: () => unknown): () => void
  /**
   * Called when a change succeeds after this screen was closed. Must reload the top screen, which loaded its data
   * before the change.
   */
  protected abstract onLateSuccess(): void

  /** The screen's message banner, which `frame/banner.vue` sets. `says` returns the message that it currently shows. */
  frame?: { cmfToast(message: BannerMessage): void; cmfToastHide(): void; says?(): BannerMessage | undefined }

  lastMessage?: ShownMessage
  /**
   * The last error message from a server. If this screen is replaced before the user can read the message, the new
   * screen shows it.
   */
  private lastRefusal?: ShownMessage

  /** Error texts in the placeholders that this screen currently shows. */
  private readonly placeholderErrors: string[] = []

  /**
   * Called when a placeholder shows an error, so that the banner doesn't show the same text. Returns a function to call
   * when the placeholder no longer shows it.
   */
  placeholderShows(error: string): () => void {
    this.placeholderErrors.push(error)
    if (this.lastMessage?.mes === error && !this.state.popups) this.clearMessage(this.lastMessage)
    return () => void this.placeholderErrors.splice(this.placeholderErrors.indexOf(error), 1)
  }

  /**
   * Shows a message in the banner, or as a toast if the screen has no banner. `way`: 1 for success, 2 for a refusal by
   * the server, 3 for other errors.
   */
  showBanner(mes: string | undefined, way: 1 | 2 | 3 = 2): void {
    if (this.closed) return
    const message = { mes, way, at: Date.now() }
    this.lastMessage = message
    if (this.frame) this.frame.cmfToast(message)
    else if (this.state.shown) toast(mes || '未知提示')
    else this.showLater(message)
  }

  /** Shows a message when the user comes to this screen, unless it has been cleared or replaced by then. */
  private showLater(message: ShownMessage): void {
    this.lastMessage = message
    const off = this.on('show', () => {
      off()
      if (this.lastMessage === message) this.showBanner(message.mes, message.way)
    })
  }

  /** Makes the screen that replaces this one show the last server error, if the user can't have read it yet. */
  protected handOverError(next: ScreenMessages): void {
    if (this.lastRefusal && Date.now() - this.lastRefusal.at < UNREAD) next.showLater(this.lastRefusal)
  }

  /** Hides an error message, e.g. before its action is retried. Success messages and newer messages stay. */
  clearMessage(message: BannerMessage | undefined): void {
    if (!message || message !== this.lastMessage || message.way === 1) return
    this.lastMessage = this.lastRefusal = undefined
    this.frame?.cmfToastHide()
  }

  /**
   * Shows in the banner why loading failed, and returns that message. Does nothing if the text is already visible,
   * because one cause often makes several requests fail.
   */
  async showLoadError(mes: string): Promise<BannerMessage | undefined> {
    await nextTick()
    const isInBanner = this.lastMessage?.mes === mes && Date.now() - this.lastMessage.at < BANNER_MS
    if (isInBanner || (!this.state.popups && this.placeholderErrors.includes(mes))) return undefined
    this.showBanner(mes)
    return this.lastMessage
  }

  /**
   * Returns whether a request succeeded, and otherwise shows the error to the user. Every tap that sends a request
   * checks the response with this function. `show` can display the error elsewhere than in the banner; `textIfLost` is
   * the error text if no response came.
   */
  checkSuccess<A extends ApiResponse>(
    response: A | undefined,
    { show = (text, way) => this.showBanner(text, way), textIfLost = NETWORK_ERROR }: FailureOptions = {},
  ): response is A {
    const done = response?.res === 's'
    // If this screen is closed, a success makes the top screen reload its data, and errors aren't shown.
    if (this.closed && done) this.onLateSuccess()
    if (this.closed || done) return done
    // A covered screen uses its own banner: the caller's `show` could display the error over the top screen.
    if (!this.state.shown) show = (text, way) => this.showBanner(text, way)
    if (!response) show(textIfLost, 3)
    else {
      const mes = errorTextOf(response)
      show(mes, 2)
      if (this.lastMessage?.mes === mes) this.lastRefusal = this.lastMessage
    }
    return false
  }

  /** Asks the user in a dialog. Returns false without asking if the user has meanwhile gone to another screen. */
  async showConfirm(question: DialogOptions | string): Promise<boolean> {
    return this.state.shown && (await showConfirm(question))
  }
}
