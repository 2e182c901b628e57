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
import { ensureAllRegistered, type Route, routeOf, TABS } from './route_registry'
import type { Path, PathWithoutQuery, QueryOf, ReceivedQuery } from './routes'
import { ScreenMessages } from './screen_messages'
import { windowUserId } from './store'
import { continueUserAction, isUserTouching, resetTapGuard } from './tap_guard'

export type Query = Record<string, string>

interface Events {
  /**
   * This screen became the top screen. Also fires if the top screen should reload, e.g. because the user returned to
   * the app.
   */
  show: () => unknown
  /**
   * This screen became the top screen. Fires just before `show`, but not if the top screen should only reload. So
   * handlers may reset the scroll position and selections.
   */
  enter: () => unknown
  hide: () => unknown
  close: () => unknown
  /**
   * The user pressed the back button of the phone or browser. The newest handler runs first. If a handler returns true,
   * the screen stays open, and the older handlers don't run.
   */
  back: () => boolean | void
  /** The network is back. Covered screens get this event too. */
  online: () => unknown
  /** The user pulled the screen down to refresh it. The loading indicator stays until the returned promise settles. */
  refresh: () => unknown
  /** Fires each time the user reaches the bottom, and if the content is too short to scroll. Lists then load more. */
  bottom: () => unknown
  /** A push message announced new data for this screen. Covered screens get this event too. */
  news: () => unknown
  scroll: (top: number) => unknown
}

/** A screen counts as scrolled to its bottom if at most this many pixels are left to scroll. */
export const NEAR_BOTTOM = 60

/** Thrown by `ifStillHere` to end the action of a tap after the user has left the screen. `useTapAction` catches it. */
export const USER_LEFT = Symbol('the user has left the place of his tap')

/** Components of the screens whose code is already loaded. These screens appear at once when the user opens them. */
const views = new Map<Route, Component>()

export async function loadScreenComponent(route: Route): Promise<Component> {
  const { default: view } = await continueUserAction(route.view())
  views.set(route, markRaw(view))
  return view
}

type Handlers = { [Event in keyof Events]: Set<Events[Event]> }

/** Runs an event handler and logs its error, so that a faulty handler stops neither the others nor the navigation. */
function runSafely<T>(run: () => T): T | undefined {
  try {
    return run()
  } catch (error) {
    console.error(error)
    return undefined
  }
}

/**
 * One open screen. Refer to a screen by this object, not by its path, because the same route can be open several times.
 * `Q` is the type of the query parameters; `useScreen(path)` sets it.
 */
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

  /** Reactive state for templates. `shown`: this is the top screen. `view`: the screen's component, once loaded. */
  readonly state = shallowReactive({
    shown: false,
    view: undefined as Component | undefined,
    failed: false,
    /** True for a tab that was built in advance and isn't open yet. Its elements aren't in the document. */
    kept: false,
    /** Number of open sheets and other popups that dim this screen. */
    popups: 0,
    /**
     * True if the form on this screen was sent and the screen is about to close. A page reload then doesn't reopen it.
     */
    done: false,
    /**
     * When the user opened this screen or last bought something here (ms since 1970; survives a page reload). Prevents
     * double payments: if an item that the user bought in another window was delivered after this time, buying it here
     * skips the payment.
     */
    opened: Date.now(),
  })
  built = false
  readonly loaded: Promise<void>
  /** The query parameters. Missing ones read as an empty string. */
  readonly query: Q

  /** True if this screen was reopened, e.g. after a page reload. Check it before actions that must not be repeated. */
  readonly isRestored: boolean
  /** Id of the user that this screen belongs to; empty if nobody was signed in when it opened. */
  owner = windowUserId.value

  constructor(
    readonly route: Route,
    readonly rawQuery: Query,
    /** Pass an id only to reopen a screen, e.g. after a page reload. New screens get a random id. */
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
   * Opens another screen, or switches to a tab, which closes all screens above the tabs. Does nothing if this screen
   * isn't on top any more: after a slow response the user may already be on another one.
   */
  open<P extends Path>(path: P, ...query: QueryOf<P>): void {
    if (screens.top() === this) openScreen(path, ...query)
  }

  /** Closes this screen and opens another one in its place, even if this screen is covered. */
  replace<P extends Path>(path: P, ...[query]: QueryOf<P>): void {
    const route = routeOf(path)
    const place = stack.indexOf(this)
    if (!route || place < 0) return
    if (route.isTab) return switchTab(route)
    const next = new Screen(route, toQuery(query))
    this.handOverError(next)
    stack.splice(place, 1, next)
    roots.delete(this.route.path)
    this.destroy()
    updateTopScreen()
  }

  /** Closes `steps` screens: this one and those below it. If no other screen is open, switches to the mall tab. */
  back(steps = 1): void {
    const place = stack.indexOf(this)
    if (place < 0) return
    if (stack.length === 1) return switchTab(routeOf(TABS.mall)!)
    const from = Math.max(1, place - steps + 1)
    for (const screen of stack.splice(from, place - from + 1)) screen.destroy()
    updateTopScreen()
  }

  /** Closes this screen if the one below has this path. Otherwise opens the path in place of this screen. */
  backTo(path: PathWithoutQuery): void {
    if (this.below?.route.path === path) this.back()
    else this.replace(path)
  }

  get below(): Screen | undefined {
    return stack[stack.indexOf(this) - 1]
  }

  protected onLateSuccess(): void {
    refreshTopScreen()
  }

  /** Adds an event handler. Returns a function that removes it. */
  on<Event extends keyof Events>(event: Event, run: Events[Event]): () => void {
    const handlers = this.handlers[event]
    const off = () => void handlers.delete(run)
    handlers.add(run)
    // Removes the handler when its component is unmounted, except for `close`, where it may have to clean up.
    if (event !== 'close') onScopeDispose(off, true)
    return off
  }

  emit(event: 'show' | 'enter' | 'hide' | 'online' | 'close' | 'refresh' | 'bottom' | 'news'): unknown[] {
    return [...this.handlers[event]].map((run) => runSafely(run))
  }

  emitScroll(top: number): void {
    for (const run of this.handlers.scroll) runSafely(() => run(top))
  }

  /** Runs the handlers of the `back` event. Returns true if one of them wants to keep the screen open. */
  handleBack(): boolean {
    return [...this.handlers.back].reverse().some((run) => runSafely(run))
  }

  /**
   * Awaits `work` in the action of a tap (see `useTapAction`). Ends the action if the user has meanwhile left the
   * screen or closed a sheet on it. A sheet that the tap itself closes doesn't count.
   */
  async ifStillHere<T>(work: Promise<T>): Promise<T> {
    // Every open sheet has a `back` handler. Waits, so that a sheet that this tap closes removes its handler first.
    await nextTick()
    const backHandlers = [...this.handlers.back]
    const result = await work
    if (!this.state.shown || backHandlers.some((handler) => !this.handlers.back.has(handler))) throw USER_LEFT
    return result
  }

  /** Like `setTimeout`, but cancelled when the screen closes. Returns a function that cancels it earlier. */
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

  /** Like `setInterval`, but cancelled when the screen closes. Returns a function that cancels it earlier. */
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

  /** Waits for `ms`. If the screen closes meanwhile, the promise never settles, so the code after it never runs. */
  wait(ms: number): Promise<void> {
    return new Promise((done) => this.after(ms, done))
  }

  /**
   * Waits for `ms`, so that the user can read a success message before the screen closes. If the page reloads
   * meanwhile, this screen isn't reopened.
   */
  pauseOnSuccess(ms: number): Promise<void> {
    this.state.done = true
    return this.wait(ms)
  }

  /** Called by `screen_host.vue` with the screen's scrolling element. */
  attach(page: HTMLElement): void {
    this.page = page
  }

  /** Teleport target for elements that must appear above open sheets, such as the message banner. */
  get overlayTarget(): HTMLElement | undefined {
    return this.page?.parentElement ?? undefined
  }

  /**
   * Emits `bottom` if the content is too short to scroll, so that a list loads its next page. Call this after rows were
   * added or removed. Waits until the change is painted, because the height of a long list is wrong until then.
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
   * Runs `change`, which may add rows above the visible ones, and scrolls so that the visible rows stay in place.
   * Doesn't scroll if the list is at its top and the user isn't touching the screen: new rows then come into view.
   */
  async keepScrollPosition(change: () => unknown): Promise<void> {
    const { page } = this
    const rows = page && (page.scrollTop || isUserTouching()) ? [...page.querySelectorAll('article')] : []
    const topOf = (row: Element) => row.getBoundingClientRect().top
    const row = rows.findLast(
      (row) => row.checkVisibility?.({ contentVisibilityAuto: true }) !== false && topOf(row) < innerHeight / 2,
    )
    const before = row && topOf(row)
    change()
    await nextTick()
    if (row?.isConnected) page!.scrollTop += topOf(row) - before!
  }

  scrollTo(top: number, smooth = true): void {
    this.page?.scrollTo({ top, behavior: smooth ? 'smooth' : 'instant' })
  }

  /** Called by `screen_host.vue` when the screen's component is mounted. */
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

/**
 * The open screens, from bottom to top. The first is the root screen of a tab, or a screen that replaced it. Covered
 * screens stay mounted and keep their state.
 */
const stack: Screen[] = shallowReactive([])
/** Root screens of the tabs, by path. Once built, they stay mounted when the user switches to another tab. */
const roots = shallowReactive(new Map<string, Screen>())

export const screens = {
  roots: (): Screen[] => [...roots.values()],
  /** The screens above the current tab, from bottom to top. */
  aboveTab: (): Screen[] => stack.filter((screen) => !screen.route.isTab),
  top: (): Screen | undefined => stack.at(-1),
  currentTab: (): Path | undefined => stack[0]?.route.homeTab,
}

const toQuery = (values?: unknown): Query =>
  Object.fromEntries(
    Object.entries(values ?? {}).flatMap(([key, value]) => (value === undefined ? [] : [[key, String(value)]])),
  )

let lastOpened: { screen: Screen; address: string; time: number } | undefined

export function openScreen<P extends Path>(path: P, ...[query]: QueryOf<P>): void {
  const route = routeOf(path)
  if (route) return openRoute(route, toQuery(query))
  void ensureAllRegistered().then(() => {
    const known = routeOf(path)
    if (known) openRoute(known, toQuery(query))
  })
}

function openRoute(route: Route, query: Query): void {
  if (route.isTab) return switchTab(route, query)
  // Ignores the second of two quick taps on a link, which would open the screen twice.
  const address = `${route.path}?${JSON.stringify(query)}`
  const time = Date.now()
  if (
    lastOpened &&
    lastOpened.screen === screens.top() &&
    lastOpened.address === address &&
    time - lastOpened.time < 400
  )
    return
  const screen = new Screen(route, query)
  lastOpened = { screen, address, time }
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

/** Builds a tab's root screen in advance, if its code is loaded. The screen loads its data only when it is shown. */
export function prebuildTab(path: string): void {
  const route = routeOf(path)!
  if (roots.has(path) || !views.has(route)) return
  const root = new Screen(route, {})
  root.state.kept = true
  roots.set(path, root)
}

/** Emits `hide` on the screen that is no longer on top, then `enter` and `show` on the new top screen. */
function updateTopScreen(): void {
  startWaitingForPaint()
  for (const screen of [...roots.values(), ...stack]) {
    if (!screen.state.shown || screen === screens.top()) continue
    screen.state.shown = false
    dialogs.loadingText = '' // the loading indicator would block taps on the new screen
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

/** Emits `show` on the top screen again, so that it reloads its data. */
export function refreshTopScreen(): void {
  const top = screens.top()
  if (top?.state.shown) top.emit('show')
}

/** Emits `news` on all open screens with this path, and on the top screen, which may show the same data. */
export function notifyScreens(path?: Path): void {
  for (const screen of stack) if (screen.route.path === path || screen === screens.top()) screen.emit('news')
}

export const screenKey: InjectionKey<Screen> = Symbol('screen')

/**
 * Returns the screen that contains the calling component. To read the query, pass the screen's path, or all paths that
 * use the component: `useScreen('/moduleIC/pages/goods/ship_seller').query.id`.
 */
export function useScreen(): Screen
export function useScreen<P extends Path>(...paths: P[]): Screen<ReceivedQuery<P>>
export function useScreen(...paths: Path[]): Screen {
  const screen = inject(screenKey)!
  if (paths.length && !paths.includes(screen.route.path)) throw new Error(`${screen.route.path} is not ${paths}`)
  return screen
}

/**
 * Handles the back button of the phone or browser. Closes the first of these that is open: a dialog, the loading
 * indicator, the newest sheet, the top screen. Returns false if only a tab's root screen is left; the app may then
 * quit.
 */
export function systemBack(): boolean {
  resetTapGuard()
  lastOpened = undefined // after going back, a tap on the same link isn't a double tap
  const question = dialogs.questions[0]
  if (question) {
    if (!question.ignoresBack) answerDialog(question.cancel === false) // confirms an alert, declines a question
    return true
  }
  // Hides the loading indicator, so that the user can leave the screen. The action behind it continues, and the button
  // that started it stays disabled.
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

/** Returns the open screens, from bottom to top, as plain data that `restoreStack` can open after a page reload. */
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

/** Whether a screen belongs to another user. If nobody was signed in when it opened, it belongs to everybody. */
const isForeign = (screen: Pick<Screen, 'owner'>): boolean => !!screen.owner && screen.owner !== windowUserId.value

/**
 * Reopens the screens that were open before a page reload, except those of another user. Returns whether any screen is
 * open now.
 */
export function restoreStack(saved: SavedScreen[]): boolean {
  if (saved.some(isForeign)) windowStorage.clear()
  for (const screen of saved) {
    const route = routeOf(screen.path)
    if (!route || screen.done || (isForeign(screen) && !route.isTab)) continue
    // A sign-in screen isn't needed any more if another window has signed the user in meanwhile.
    if (SIGN_IN.includes(route.path) && !screen.owner && windowUserId.value) continue
    const restored = new Screen(route, screen.query, screen.id)
    restored.state.opened = screen.opened ?? Date.now()
    if (route.isTab) roots.set(restored.route.path, restored)
    stack.push(restored)
  }
  return stack.length > 0
}

/** Screens for signing in, registering and resetting a password. They close once the user is signed in. */
const SIGN_IN: Path[] = [
  '/pages/personal/login',
  '/subPages/views/personal/register',
  '/subPages/views/personal/email_pwd',
  '/subPages/views/personal/modify_pwd',
]

/**
 * Closes the screens of the former user. If the sign-in screen was opened from one of them, a fresh copy of that screen
 * takes its place, so that the new user can continue there.
 */
export function closeOtherUsersScreens(): void {
  const open = stack.filter(({ route }) => !SIGN_IN.includes(route.path))
  for (const screen of open.filter((screen) => !screen.route.isTab && isForeign(screen))) {
    const askedForSignIn = screen === open.at(-1) && screen !== screens.top()
    // The copy gets an id, which marks it as reopened (see `isRestored`). The id must be new: it is the component's
    // `key`, so with the old id, Vue would keep the former user's component.
    const copy = askedForSignIn ? [new Screen(screen.route, screen.rawQuery, Math.random())] : []
    stack.splice(stack.indexOf(screen), 1, ...copy)
    screen.destroy()
  }
  for (const screen of stack) screen.owner = windowUserId.value
  if (stack.length) updateTopScreen()
  else if (open.length) switchTab(routeOf(open[0]!.route.homeTab)!)
}
watch(windowUserId, (id) => id && closeOtherUsersScreens(), { flush: 'sync' })

/**
 * Closes the sign-in screens after a sign-in, here or in another window. If no other screen is open, shows the mall.
 */
export function closeSignIn(): void {
  for (const screen of stack.filter(({ route }) => SIGN_IN.includes(route.path))) {
    stack.splice(stack.indexOf(screen), 1)
    screen.destroy()
  }
  if (stack.length) updateTopScreen()
  else switchTab(routeOf(TABS.mall)!)
}

/**
 * Opens the screen for an address from outside the app, such as `/a/path?with=query`. Returns false if the path is
 * unknown. Code inside the app uses `Screen.open`, where the compiler checks path and query.
 */
export function openDeepLink(address: string): boolean {
  resetTapGuard()
  const [path, query] = address.split(/\?(.*)/s)
  const route = path ? routeOf(path) : undefined
  if (!route) return false
  const values = Object.fromEntries(new URLSearchParams(query))
  if (route.isTab) switchTab(route, values)
  else if (!screens.top()) switchTab(routeOf(route.homeTab)!)
  if (!route.isTab) openRoute(route, values)
  return true
}
