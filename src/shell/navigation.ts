import {
  type Component,
  inject,
  type InjectionKey,
  markRaw,
  nextTick,
  onScopeDispose,
  shallowReactive,
  watch,
} from 'vue'
import { windowStorage } from '../platform/storage'
import { afterPaint, startWaitingForPaint } from './after_paint'
import { answerDialog, dialogs } from './dialogs'
import { type Route, routeOf, TABS, whenAllRegistered } from './route_registry'
import type { Path, PathWithoutQuery, QueryOf, ReceivedQuery } from './routes'
import { ScreenMessages } from './screen_messages'
import { windowUserId } from './store'
import { asUserAction, isUserTouching, resetTapGuard } from './tap_guard'

/**
 * One stack of screens over three tab roots. Covered screens stay alive with their state, and the same route may lie
 * on the stack several times; so a screen is spoken to through its own handle, never by its path.
 */
export type Query = Record<string, string>

interface Events {
  /** The screen is on top: after it was built, whenever it comes back there, and when the app returns with it. */
  show: () => unknown
  /** The same, before it, but not when it is only the app that returns: nobody loses his place or his ticks then. */
  enter: () => unknown
  hide: () => unknown
  close: () => unknown
  /** The system's back key, gesture or button. True keeps the screen; the handler added last is asked first. */
  back: () => boolean | void
  /** The network is back, also when the screen is covered. */
  online: () => unknown
  /** Pulled down; the indicator stays until the returned promise settles. */
  refresh: () => unknown
  /** Arrived at the bottom, on every further arrival again, also when there is nothing to scroll. */
  bottom: () => unknown
  /** A push message has told of something that isn't here yet, also when the screen is covered. */
  news: () => unknown
  scroll: (top: number) => unknown
}

/** So close to its end, in pixels, a page has arrived there. */
export const NEAR_BOTTOM = 60

/** Thrown where a tap ends because its user has left, and caught by its `useTapAction`: nobody else ever sees it. */
export const USER_LEFT = Symbol('the user has left the place of his tap')

/** Code that has arrived. A screen whose code is at hand stands within the frame of its tap. */
const views = new Map<Route, Component>()

export async function loadScreenComponent(route: Route): Promise<Component> {
  const { default: view } = await asUserAction(route.view())
  views.set(route, markRaw(view))
  return view
}

type Handlers = { [Event in keyof Events]: Set<Events[Event]> }

/** What one part of a screen gets wrong is reported, and stops neither the others nor the way back. */
function surviving<T>(run: () => T): T | undefined {
  try {
    return run()
  } catch (error) {
    console.error(error)
    return undefined
  }
}

/** `Q` is what its query holds, for who names its path: `useScreen('/pages/aiQA/agent')`. */
export class Screen<Q = unknown> extends ScreenMessages {
  private readonly handlers: Handlers = {
    show: new Set(),
    enter: new Set(),
    hide: new Set(),
    online: new Set(),
    close: new Set(),
    back: new Set(),
    refresh: new Set(),
    bottom: new Set(),
    news: new Set(),
    scroll: new Set(),
  }
  private readonly timers = new Set<ReturnType<typeof setTimeout>>()
  private page?: HTMLElement

  /** What the view reads: whether the screen is on top, and its component once that has been loaded. */
  readonly state = shallowReactive({
    shown: false,
    view: undefined as Component | undefined,
    failed: false,
    /** Built, and kept beside the page until the user first comes to it. */
    kept: false,
    /** How much lies over the page and dims it. */
    popups: 0,
    /** What its user has come for is sent, and it closes in a moment: a page that is loaded anew opens without it. */
    done: false,
    /** When its user came to it, or last got there what he had paid for. It keeps that when the page is loaded anew. */
    opened: Date.now(),
  })
  built = false
  readonly loaded: Promise<void>
  /** What `given` holds. What it doesn't is an empty text. */
  readonly query: Q

  /** The page has been loaded anew, and what this screen sent when it was first opened has been sent. */
  readonly isRestored: boolean
  /** Whose it is. */
  owner = windowUserId.value

  constructor(
    readonly route: Route,
    readonly rawQuery: Query,
    /** It keeps that when the page is loaded anew, and is the same screen to its user. */
    readonly id = 0,
  ) {
    super()
    this.isRestored = !!id
    this.id ||= Math.random()
    markRaw(this)
    this.query = new Proxy(rawQuery, { get: (texts, key: string) => texts[key] ?? '' }) as Q
    this.state.view = views.get(route)
    this.loaded = this.state.view ? Promise.resolve() : this.load()
  }

  async load(): Promise<void> {
    this.state.failed = false
    try {
      const view = await loadScreenComponent(this.route)
      startWaitingForPaint()
      this.state.view = view
    } catch {
      this.state.failed = true
    }
  }

  /**
   * Opens a screen on top, or switches to a tab, which closes every screen above it. Nothing opens over what the user has
   * gone on to: what this screen was waiting for comes after he has left.
   */
  open<P extends Path>(path: P, ...query: QueryOf<P>): void {
    if (screens.top() === this) openScreen(path, ...query)
  }

  /** Puts another screen into this one's place, wherever in the stack that is. */
  replace<P extends Path>(path: P, ...[query]: QueryOf<P>): void {
    const route = routeOf(path)
    const place = stack.indexOf(this)
    if (!route || place < 0) return
    if (route.isTab) return switchTab(route)
    const next = new Screen(route, textOf(query))
    this.handOverError(next)
    stack.splice(place, 1, next)
    roots.delete(this.route.path)
    this.destroy()
    updateTopScreen()
  }

  /** Closes this screen, and with `steps` those below it too. The only screen left gives way to the mall. */
  back(steps = 1): void {
    const place = stack.indexOf(this)
    if (place < 0) return
    if (stack.length === 1) return switchTab(routeOf(TABS.mall)!)
    const from = Math.max(1, place - steps + 1)
    for (const screen of stack.splice(from, place - from + 1)) screen.destroy()
    updateTopScreen()
  }

  /** Leaves for a list: the one that lies below, as it was left, or else a new one in this screen's place. */
  backTo(path: PathWithoutQuery): void {
    if (this.below?.route.path === path) this.back()
    else this.replace(path)
  }

  /** What this screen lies on. */
  get below(): Screen | undefined {
    return stack[stack.indexOf(this) - 1]
  }

  /** Whether nothing lies below. */
  get isAlone(): boolean {
    return stack[0] === this
  }

  protected onLateSuccess(): void {
    refreshTopScreen()
  }

  /** Gives a function that ends it. */
  on<Event extends keyof Events>(event: Event, run: Events[Event]): () => void {
    const handlers = this.handlers[event]
    const off = () => void handlers.delete(run)
    handlers.add(run)
    // A part that has gone from the screen answers no more. What it has to clear up at the end, it still does.
    if (event !== 'close') onScopeDispose(off, true)
    return off
  }

  emit(event: 'show' | 'enter' | 'hide' | 'online' | 'close' | 'refresh' | 'bottom' | 'news'): unknown[] {
    return [...this.handlers[event]].map((run) => surviving(run))
  }

  emitScroll(top: number): void {
    for (const run of this.handlers.scroll) surviving(() => run(top))
  }

  /** Whether the screen answered the system's back by itself. */
  handleBack(): boolean {
    return [...this.handlers.back].reverse().some((run) => surviving(run))
  }

  /**
   * Waits with the user, within `useTapAction`. What stands behind it happens only when he is still there: on this screen, and
   * in the sheet that lay over it. A sheet that the tap itself has closed before doesn't count.
   */
  async ifStillHere<T>(work: Promise<T>): Promise<T> {
    await nextTick() // a sheet that closes with the tap has closed by then
    const open = [...this.handlers.back]
    const result = await work
    if (!this.state.shown || open.some((handler) => !this.handlers.back.has(handler))) throw USER_LEFT
    return result
  }

  /** Runs once after a time, unless the screen has closed by then. Gives a function that calls it off. */
  after(ms: number, run: () => void): () => void {
    if (this.closed) return () => {}
    const timer = setTimeout(() => {
      this.timers.delete(timer)
      run()
    }, ms)
    this.timers.add(timer)
    return () => {
      clearTimeout(timer)
      this.timers.delete(timer)
    }
  }

  /** Runs again and again until it is called off or the screen closes. */
  every(ms: number, run: () => void): () => void {
    let stop = () => {}
    const next = () => {
      stop = this.after(ms, () => {
        next()
        run()
      })
    }
    next()
    return () => stop()
  }

  /** A pause. What stands behind it never happens once the screen has closed. */
  wait(ms: number): Promise<void> {
    return new Promise((done) => this.after(ms, done))
  }

  /** A pause in which its user reads that what he has come for is sent, before the screen closes. */
  pauseOnSuccess(ms: number): Promise<void> {
    this.state.done = true
    return this.wait(ms)
  }

  /** Told by the view: the element that scrolls. */
  attach(page: HTMLElement): void {
    this.page = page
  }

  /** What stands beside the page, and so above all that lies over it, goes here. */
  get overlayTarget(): HTMLElement | undefined {
    return this.page?.parentElement ?? undefined
  }

  /**
   * Rows have come or gone. Where they leave room in a high window, nobody scrolls to their end: it has been reached. Long
   * lists are as high as their rows only when these have been painted.
   */
  async checkBottom(): Promise<void> {
    startWaitingForPaint()
    await afterPaint()
    if (!this.state.shown) {
      const off: () => void = this.on('show', () => {
        off()
        void this.checkBottom()
      })
      return
    }
    const { scrollHeight = 0, clientHeight = 0 } = this.page ?? {}
    if (clientHeight && scrollHeight <= clientHeight + NEAR_BOTTOM) this.emit('bottom')
  }

  /**
   * For rows that come by themselves above others: what the user has before him stays where it is. Only at the top of a list
   * that nobody touches they come into sight.
   */
  async keepScrollPosition(change: () => unknown): Promise<void> {
    const { page } = this
    const rows = page && (page.scrollTop || isUserTouching()) ? [...page.querySelectorAll('article')] : []
    const topOf = (row: Element) => row.getBoundingClientRect().top
    const row = rows.findLast(
      (one) => one.checkVisibility?.({ contentVisibilityAuto: true }) !== false && topOf(one) < innerHeight / 2,
    )
    const before = row && topOf(row)
    change()
    await nextTick()
    if (row?.isConnected) page!.scrollTop += topOf(row) - before!
  }

  scrollTo(top: number, smooth = true): void {
    this.page?.scrollTo({ top, behavior: smooth ? 'smooth' : 'instant' })
  }

  /** Called by the view once the screen's component stands. */
  markBuilt(): void {
    this.built = true
    updateTopScreen()
  }

  destroy(): void {
    if (this.closed) return
    if (this.state.shown) this.emit('hide')
    this.state.shown = false
    this.closed = true
    for (const timer of this.timers) clearTimeout(timer)
    this.emit('close')
  }
}

/** The screens from the bottom up; the first is a tab root, or a screen that took a root's place. */
const stack: Screen[] = shallowReactive([])
/** Tab roots once opened stay alive under each other. */
const roots = shallowReactive(new Map<string, Screen>())

export const screens = {
  roots: (): Screen[] => [...roots.values()],
  /** What lies over the tab, in the order in which it is drawn. */
  aboveTab: (): Screen[] => stack.filter((screen) => !screen.route.isTab),
  top: (): Screen | undefined => stack.at(-1),
  /** The tab that the user is on. */
  currentTab: (): Path | undefined => stack[0]?.route.homeTab,
}

const textOf = (given?: unknown): Query =>
  Object.fromEntries(
    Object.entries(given ?? {}).flatMap(([key, value]) => (value === undefined ? [] : [[key, String(value)]])),
  )

let last: { screen: Screen; address: string; time: number } | undefined

export function openScreen<P extends Path>(path: P, ...[query]: QueryOf<P>): void {
  const route = routeOf(path)
  if (route) return openRoute(route, textOf(query))
  void whenAllRegistered().then(() => {
    const known = routeOf(path)
    if (known) openRoute(known, textOf(query))
  })
}

function openRoute(route: Route, query: Query): void {
  if (route.isTab) return switchTab(route, query)
  // The second of two quick taps means the screen that the first one has just opened.
  const address = `${route.path}?${JSON.stringify(query)}`
  const time = Date.now()
  if (last && last.screen === screens.top() && last.address === address && time - last.time < 400) return
  const screen = new Screen(route, query)
  last = { screen, address, time }
  stack.push(screen)
  updateTopScreen()
}

function switchTab(route: Route, query: Query = {}): void {
  const root = roots.get(route.path) ?? new Screen(route, query)
  root.state.kept = false
  if (root.state.failed) void root.load() // the network may be back
  roots.set(route.path, root)
  const gone = stack.splice(0, stack.length, root)
  for (const screen of gone) if (!screen.route.isTab) screen.destroy()
  updateTopScreen()
}

/** Builds a tab, once its code is there, before the user has come to it. It starts nothing until it is shown. */
export function prebuildTab(path: string): void {
  const route = routeOf(path)!
  if (roots.has(path) || !views.has(route)) return
  const root = new Screen(route, {})
  root.state.kept = true
  roots.set(path, root)
}

/** Tells the screen that is covered now, and the one that is on top. Either may move on at once. */
function updateTopScreen(): void {
  startWaitingForPaint()
  for (const screen of [...roots.values(), ...stack]) {
    if (!screen.state.shown || screen === screens.top()) continue
    screen.state.shown = false
    dialogs.loadingText = '' // it would keep him from what has opened
    screen.emit('hide')
  }
  const top = screens.top()
  if (top?.built && !top.state.shown) {
    top.state.shown = true
    if (top.route.isTab) top.state.opened = Date.now()
    top.emit('enter')
    top.emit('show')
  }
}

/** The screen on top is there already, and shows itself once more. */
export function refreshTopScreen(): void {
  const top = screens.top()
  if (top?.state.shown) top.emit('show')
}

/** Something has come for the screens of this path, wherever they lie, and perhaps for what the user looks at. */
export function notifyScreens(path?: Path): void {
  for (const screen of stack) if (screen.route.path === path || screen === screens.top()) screen.emit('news')
}

export const screenKey: InjectionKey<Screen> = Symbol('screen')

/**
 * The screen that a component stands on. Who reads its query names its path, or each of those under which it can stand:
 * `useScreen('/moduleIC/pages/goods/ship_seller').query.id`.
 */
export function useScreen(): Screen
export function useScreen<P extends Path>(...paths: P[]): Screen<ReceivedQuery<P>>
export function useScreen(...paths: Path[]): Screen {
  const screen = inject(screenKey)!
  if (paths.length && !paths.includes(screen.route.path)) throw new Error(`${screen.route.path} is not ${paths}`)
  return screen
}

/** The system's back: first for what lies over the screen, then for the screen's own answer, then it closes. */
export function systemBack(): boolean {
  resetTapGuard()
  last = undefined // who has gone back in between opens a screen anew
  const question = dialogs.questions[0]
  if (question) {
    if (!question.ignoresBack) answerDialog(question.cancel === false) // what can only be confirmed has been read
    return true
  }
  // Whoever waits may wait elsewhere. The work goes on, and its control stays closed until it ends.
  if (dialogs.loadingText) {
    dialogs.loadingText = ''
    return true
  }
  const top = screens.top()
  if (!top || top.handleBack()) return true
  if (top.route.isTab) return false
  top.back()
  return true
}

/** The screens from the bottom up, in the form in which they can be kept and opened again. */
export const serializeStack = (): SavedScreen[] =>
  stack.map(({ id, owner, state: { opened, done }, route: { path }, rawQuery }) => ({
    id,
    opened,
    owner,
    done,
    path,
    query: rawQuery,
  }))
export interface SavedScreen {
  id: number
  opened?: number
  owner: string
  done?: boolean
  path: string
  query: Query
}

/** What somebody has opened is nobody else's; what was opened while nobody was signed in is everybody's. */
const isForeign = (screen: Pick<Screen, 'owner'>): boolean => !!screen.owner && screen.owner !== windowUserId.value

/** Lays the screens of an earlier page on each other again, unless somebody else has signed in since. */
export function restoreStack(kept: SavedScreen[]): boolean {
  if (kept.some(isForeign)) windowStorage.clear()
  for (const screen of kept) {
    const route = routeOf(screen.path)
    if (!route || screen.done || (isForeign(screen) && !route.isTab)) continue
    if (SIGN_IN.includes(route.path) && !screen.owner && windowUserId.value) continue // he has signed in in another window since
    const again = new Screen(route, screen.query, screen.id)
    again.state.opened = screen.opened ?? Date.now()
    if (route.isTab) roots.set(again.route.path, again)
    stack.push(again)
  }
  return stack.length > 0
}

/** Where somebody signs in, and who is signed in has no business. */
const SIGN_IN: Path[] = [
  '/pages/personal/login',
  '/subPages/views/personal/register',
  '/subPages/views/personal/email_pwd',
  '/subPages/views/personal/modify_pwd',
]

/** Closes what was opened for somebody else. Only the screen that has asked for a sign-in is built anew, for who comes back. */
export function closeOtherUsersScreens(): void {
  const open = stack.filter(({ route }) => !SIGN_IN.includes(route.path))
  for (const screen of open.filter((screen) => !screen.route.isTab && isForeign(screen))) {
    const asked = screen === open.at(-1) && screen !== screens.top()
    // It sends nothing again; but with the same id its view would stay.
    const anew = asked ? [new Screen(screen.route, screen.rawQuery, Math.random())] : []
    stack.splice(stack.indexOf(screen), 1, ...anew)
    screen.destroy()
  }
  for (const screen of stack) screen.owner = windowUserId.value
  if (stack.length) updateTopScreen()
  else if (open.length) switchTab(routeOf(open[0]!.route.homeTab)!)
}
watch(windowUserId, (id) => id && closeOtherUsersScreens(), { flush: 'sync' })

/** Somebody has signed in, here or in another window: he goes on with what asked him to, or else in the mall. */
export function closeSignIn(): void {
  for (const screen of stack.filter(({ route }) => SIGN_IN.includes(route.path))) {
    stack.splice(stack.indexOf(screen), 1)
    screen.destroy()
  }
  if (stack.length) updateTopScreen()
  else switchTab(routeOf(TABS.mall)!)
}

/** Opens what a text from outside names, such as `/a/path?with=query`. Everything else opens a screen by `open`. */
export function openDeepLink(address: string): boolean {
  resetTapGuard()
  const [path, query] = address.split(/\?(.*)/s)
  const route = path ? routeOf(path) : undefined
  if (!route) return false
  const given = Object.fromEntries(new URLSearchParams(query))
  if (route.isTab) switchTab(route, given)
  else if (!screens.top()) switchTab(routeOf(route.homeTab)!)
  if (!route.isTab) openRoute(route, given)
  return true
}
