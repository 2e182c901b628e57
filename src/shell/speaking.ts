import { type InjectionKey, nextTick } from 'vue'
import { ask, type Question, toast } from './over'
import { type Answer, reasonOf } from './server'

/** A line of the message banner: way 1 success, 2 refusal, 3 error. */
export interface Message {
  mes?: string
  way?: number | string
}

/** What the banner has said, and when. */
interface Told extends Message {
  way: 1 | 2 | 3
  at: number
}

/** So long the banner stands, in milliseconds. */
export const BANNER = 9_900

/** So long a refusal may stand in the banner, in milliseconds, before it counts as read. */
const UNREAD = 3_000

/** Said when a tap's request got no answer. */
export const LOST = '网络出错，请重试'

export interface Judging {
  say?: (text: string, way: 2 | 3) => unknown
  lost?: string
}

/** Whether the part of the page on which a component stands is the one that shows. What stands in a popup is on no page. */
export const inSight: InjectionKey<() => boolean> = Symbol('in sight')

/**
 * How a screen speaks to its user: what went well or wrong is told once, where he can read it. That is in the banner, unless
 * a face on the page says it already; and who has gone on finds it when he comes back.
 */
export abstract class Speaking {
  /** Whether its user looks at it, and how much lies over the page and dims it. */
  abstract readonly state: { shown: boolean; popups: number }
  protected closed = false
  abstract on(event: 'show', run: () => unknown): () => void
  /** A change has come to its end after this screen: what its user has gone back to was read before that. */
  protected abstract outlived(): void

  /** Set by the message banner of the frame at the top of the screen. */
  frame?: { cmfToast(message: Message): void; cmfToastHide(): void; says?(): Message | undefined }

  /** What the banner has said last. */
  told?: Told
  /** A refusal of the servers: the screen may give way before anybody has read it. */
  private refused?: Told

  /** What the faces on its page say. */
  private readonly faces: string[] = []

  /** A face says why something failed: the banner needn't. Gives a function that ends it. */
  faceSays(why: string): () => void {
    this.faces.push(why)
    if (this.told?.mes === why && !this.state.popups) this.unsay(this.told)
    return () => void this.faces.splice(this.faces.indexOf(why), 1)
  }

  /** A line in the message banner: way 1 success, 2 refusal, 3 error. */
  banner(mes: string | undefined, way: 1 | 2 | 3 = 2): void {
    if (this.closed) return
    const message = { mes, way, at: Date.now() }
    this.told = message
    if (this.frame) this.frame.cmfToast(message)
    else if (this.state.shown) toast(mes || '未知提示')
    else this.tellFirst(message)
  }

  /** What it tells as soon as it can be read, unless that has been taken back by then. */
  private tellFirst(message: Told): void {
    this.told = message
    const off = this.on('show', () => {
      off()
      if (this.told === message) this.banner(message.mes, message.way)
    })
  }

  /** The screen that takes its place tells what nobody can have read here. */
  protected leaveWord(next: Speaking): void {
    if (this.refused && Date.now() - this.refused.at < UNREAD) next.tellFirst(this.refused)
  }

  /** Takes away what went wrong before, when that is tried again; unless the banner has gone on to something else. */
  unsay(message: Message | undefined): void {
    if (!message || message !== this.told || message.way === 1) return
    this.told = this.refused = undefined
    this.frame?.cmfToastHide()
  }

  /** Tells why something could not be read, unless that stands there already: one cause can refuse several loads. */
  async refuse(mes: string): Promise<Message | undefined> {
    await nextTick()
    const stands = this.told?.mes === mes && Date.now() - this.told.at < BANNER
    if (stands || (!this.state.popups && this.faces.includes(mes))) return undefined
    this.banner(mes)
    return this.told
  }

  /**
   * Whether the server did what a tap asked for. Every tap reads its answer here: when it did not, the user is told why,
   * once, and the tap stops. `say` tells it elsewhere than in the banner; `lost` are words of the screen's own for no
   * answer at all.
   */
  took<A extends Answer>(
    answer: A | undefined,
    { say = (text, way) => this.banner(text, way), lost = LOST }: Judging = {},
  ): answer is A {
    const done = answer?.res === 's'
    // Who has left the screen is not told about it, and answers of a former session are none.
    if (this.closed && done) this.outlived()
    if (this.closed || done) return done
    // Who has gone on to another screen finds it in the banner when he comes back, and not over that one.
    if (!this.state.shown) say = (text, way) => this.banner(text, way)
    if (!answer) say(lost, 3)
    else {
      const mes = reasonOf(answer)
      say(mes, 2)
      if (this.told?.mes === mes) this.refused = this.told
    }
    return false
  }

  /**
   * Asks in a dialog after something has been waited for. Who has gone on to another screen meanwhile is not asked there:
   * that is a no.
   */
  async ask(question: Question | string): Promise<boolean> {
    return this.state.shown && (await ask(question))
  }
}
