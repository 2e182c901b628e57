import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { windowStorage } from '../platform/storage'
import { answerDialog, cancelDialogs, dialogs, showAlert, showConfirm } from './dialogs'
import {
  openScreen,
  restoreStack,
  type SavedScreen,
  type Screen,
  screens,
  serializeStack,
  systemBack,
} from './navigation'
import { registerRoutes, setScreensLoader, TABS } from './route_registry'
import type { Path, QueryOf } from './routes'
import { setUser, startSession, suspendSession } from './store'

vi.stubGlobal('history', { pushState: () => {} })
const A = '/moduleIC/pages/list/enquiry_list'
const B = '/moduleIC/pages/list/offer_list'
const view = () => Promise.resolve({ default: {} })
const routes: Path[] = [...Object.values(TABS), A, B, '/pages/personal/login']
registerRoutes(Object.fromEntries(routes.map((path) => [path, { title: '', view }])), TABS.mall)

const all = () => [...screens.roots(), ...screens.aboveTab()]
const paths = () => all().map(({ route }) => route.path)
/** Marks the top screen as mounted, as `screen_host.vue` does in the app, and returns the screen. */
function mountTop(): Screen {
  const screen = screens.top()!
  screen.markBuilt()
  return screen
}
function go<P extends Path>(path: P, ...query: QueryOf<P>): Screen {
  openScreen(path, ...query)
  return mountTop()
}

beforeEach(() => void go(TABS.mall))

test('the same route can be open several times, and replacing a covered screen keeps its place in the stack', () => {
  const first = go(A, { code: 'first' })
  const second = go(B)
  const third = go(A, { code: 'third' })
  first.replace(B, { code: undefined, type: 0 })
  expect(screens.aboveTab().map(({ route, rawQuery }) => [route.path, rawQuery])).toEqual([
    [B, { type: '0' }],
    [B, {}],
    [A, { code: 'third' }],
  ])
  first.back()
  first.replace(A)
  first.open(A)
  expect(screens.top()).toBe(third)
  third.back(2)
  expect(all()).not.toContain(second)
  expect(paths()).toEqual([TABS.mall, B])
})

test('a screen gets events when it is covered, shown again and closed, and closing it ends its timers', () => {
  vi.useFakeTimers()
  const events: string[] = []
  const screen = go(A)
  for (const event of ['show', 'hide', 'close'] as const) screen.on(event, () => events.push(event))
  screen.every(1_000, () => events.push('tick'))
  go(B).back()
  vi.advanceTimersByTime(2_000)
  screen.back()
  vi.advanceTimersByTime(2_000)
  vi.useRealTimers()
  expect(events).toEqual(['hide', 'show', 'tick', 'tick', 'hide', 'close'])
})

test('two quick taps open one screen, but after going back the same link opens it again', () => {
  openScreen(A)
  openScreen(A)
  expect(paths()).toEqual([TABS.mall, A])
  mountTop().back()
  openScreen(A)
  expect(paths()).toEqual([TABS.mall, A])
})

test('switching tabs closes the screens above the old tab, and closing the only screen shows the mall', () => {
  go(A)
  const personal = go(TABS.personal)
  expect(paths()).toEqual([TABS.mall, TABS.personal])
  expect(systemBack()).toBe(false)
  personal.replace(B)
  mountTop().back()
  expect(screens.top()!.route.path).toBe(TABS.mall)
  expect(paths()).toEqual([TABS.mall])
})

test("the back button runs the screen's handlers first, but not those of unmounted components", () => {
  const screen = go(A)
  const component = effectScope()
  component.run(() => screen.on('back', () => true))
  component.stop()
  let sheet = true
  screen.on('back', () => sheet && !(sheet = false))
  systemBack()
  expect(screens.top()).toBe(screen)
  systemBack()
  expect(screens.top()!.route.path).toBe(TABS.mall)
})

test('the back button works even if an event handler throws or the loading indicator never ends', () => {
  const report = vi.spyOn(console, 'error').mockImplementation(() => {})
  const events: string[] = []
  const screen = go(A)
  screen.on('hide', () => {
    throw new Error('wrong')
  })
  screen.on('hide', () => events.push('hide'))
  dialogs.loadingText = '登录中'
  systemBack()
  expect(dialogs.loadingText).toBe('')
  expect(screens.top()).toBe(screen)
  systemBack()
  expect(paths()).toEqual([TABS.mall])
  expect(events).toEqual(['hide'])
  expect(report).toHaveBeenCalledOnce()
})

test("the back button declines a dialog, a closed screen can't open one, and `cancelDialogs` keeps the app's own dialogs", async () => {
  const screen = go(A)
  const answer = screen.showConfirm('是否确认报价')
  expect(dialogs.questions).toHaveLength(1)
  systemBack()
  expect(await answer).toBe(false)
  screen.back()
  expect(await screen.showConfirm('是否确认报价')).toBe(false)
  expect(dialogs.questions).toEqual([])
  void showConfirm({ text: '是否前往更新', outlivesScreen: true })
  expect([cancelDialogs(), dialogs.questions.length]).toEqual([false, 1])
  answerDialog(false)
})

test('a covered screen opens no screen, shows no loading indicator and reports errors in its own banner', () => {
  const screen = go(A)
  const [showInBanner, show] = [vi.fn(), vi.fn()]
  screen.frame = { cmfToast: showInBanner, cmfToastHide: () => {} }
  dialogs.loadingText = '加载中'
  const next = go(B)
  screen.open(A)
  expect(screens.top()).toBe(next)
  expect(dialogs.loadingText).toBe('')
  screen.checkSuccess({ res: 'f', msg: '库存不足' }, { show })
  expect(show).not.toHaveBeenCalled()
  expect(showInBanner).toHaveBeenCalledWith(expect.objectContaining({ mes: '库存不足' }))
})

test('the back button confirms an alert, as the only button of the alert does', async () => {
  const confirmed = showAlert('请输入3-10位字符')
  systemBack()
  expect(await confirmed).toBe(true)
})

test('a screen that is opened before its route is registered opens as soon as the route is known', async () => {
  const late = '/moduleIC/pages/goods/preview'
  let registered = () => {}
  const loading = new Promise<void>((done) => (registered = done))
  setScreensLoader(() => loading)
  openScreen(late)
  expect(paths()).not.toContain(late)
  registerRoutes({ [late]: { title: '', view } }, TABS.mall)
  registered()
  await vi.waitFor(() => expect(paths()).toContain(late))
})

test('a sign-in closes the screens of the former user, except the one that opened the sign-in screen', async () => {
  const LOGIN = '/pages/personal/login'
  const signIn = (id: number) => {
    startSession({ data: 'session', msg: `key of ${id}` })
    setUser({ user: { id, uname: '' } })
  }
  const screensAboveTab = () =>
    screens.aboveTab().map(({ route, query }) => [route.path, (query as { code: string }).code])
  const savedStack = (): SavedScreen[] => JSON.parse(JSON.stringify(serializeStack()))
  go(A, { code: 'of nobody' })
  go(LOGIN)
  signIn(1)
  screens.top()!.back()
  expect(screensAboveTab()).toEqual([[A, 'of nobody']])

  go(A, { code: 'statement' })
  const asking = go(A, { code: 'asks' })
  windowStorage.set('chosen', 'by the first')
  go(LOGIN)
  suspendSession()
  signIn(1) // the same user again
  expect(windowStorage.get('chosen')).toBe('by the first')
  setUser({ user: { id: 7, uname: '' } }) // same user key: still the same user, although the id differs
  expect(screens.aboveTab()).toContain(asking)
  const former = savedStack()

  signIn(2)
  screens.top()!.back()
  expect(screensAboveTab()).toEqual([[A, 'asks']])
  expect(screens.top()).not.toBe(asking)
  expect(windowStorage.get('chosen')).toBe('')

  // Simulates a page reload after another user has signed in through another window.
  const own = savedStack()
  go(TABS.mall)
  windowStorage.set('chosen', 'by the first')
  restoreStack(former)
  expect([screensAboveTab(), windowStorage.get('chosen')]).toEqual([[], ''])
  restoreStack(own)
  expect([screensAboveTab(), screens.top()!.isRestored]).toEqual([[[A, 'asks']], true])
})

test('a page reload opens the same screens again, except a form that was just sent', () => {
  go(A, { code: 'list' })
  go(B).state.done = true
  const kept: SavedScreen[] = JSON.parse(JSON.stringify(serializeStack()))
  go(TABS.mall)
  restoreStack(kept)
  expect(paths()).toEqual([TABS.mall, A])
})
