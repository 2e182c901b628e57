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
/** The screen that has just been opened, as soon as its view stands. */
function stand(): Screen {
  const screen = screens.top()!
  screen.markBuilt()
  return screen
}
function go<P extends Path>(path: P, ...query: QueryOf<P>): Screen {
  openScreen(path, ...query)
  return stand()
}

beforeEach(() => void go(TABS.mall))

test('a route can lie on the stack several times, and a covered screen gives way in its own place', () => {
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

test('screens hear that they are covered, shown again and closed, and their timers end', () => {
  vi.useFakeTimers()
  const heard: string[] = []
  const screen = go(A)
  for (const event of ['show', 'hide', 'close'] as const) screen.on(event, () => heard.push(event))
  screen.every(1_000, () => heard.push('tick'))
  go(B).back()
  vi.advanceTimersByTime(2_000)
  screen.back()
  vi.advanceTimersByTime(2_000)
  vi.useRealTimers()
  expect(heard).toEqual(['hide', 'show', 'tick', 'tick', 'hide', 'close'])
})

test('two quick taps open one screen, and a way back opens it anew', () => {
  openScreen(A)
  openScreen(A)
  expect(paths()).toEqual([TABS.mall, A])
  stand().back()
  openScreen(A)
  expect(paths()).toEqual([TABS.mall, A])
})

test('a tab closes what lies above the tabs, and the last screen gives way to the mall', () => {
  go(A)
  const mine = go(TABS.personal)
  expect(paths()).toEqual([TABS.mall, TABS.personal])
  expect(systemBack()).toBe(false)
  mine.replace(B)
  stand().back()
  expect(screens.top()!.route.path).toBe(TABS.mall)
  expect(paths()).toEqual([TABS.mall])
})

test("the system's back asks the screen first, and no part that has gone from it", () => {
  const screen = go(A)
  const part = effectScope()
  part.run(() => screen.on('back', () => true))
  part.stop()
  let sheet = true
  screen.on('back', () => sheet && !(sheet = false))
  systemBack()
  expect(screens.top()).toBe(screen)
  systemBack()
  expect(screens.top()!.route.path).toBe(TABS.mall)
})

test("what one part of a screen gets wrong, and an indicator that stays, never hold up the system's back", () => {
  const report = vi.spyOn(console, 'error').mockImplementation(() => {})
  const heard: string[] = []
  const screen = go(A)
  screen.on('hide', () => {
    throw new Error('wrong')
  })
  screen.on('hide', () => heard.push('hide'))
  dialogs.loadingText = '登录中'
  systemBack()
  expect(dialogs.loadingText).toBe('')
  expect(screens.top()).toBe(screen)
  systemBack()
  expect(paths()).toEqual([TABS.mall])
  expect(heard).toEqual(['hide'])
  expect(report).toHaveBeenCalledOnce()
})

test('who has gone on to another screen is not asked there what the former one wanted to know', async () => {
  const screen = go(A)
  const asked = screen.showConfirm('是否确认报价')
  expect(dialogs.questions).toHaveLength(1)
  systemBack()
  expect(await asked).toBe(false)
  screen.back()
  expect(await screen.showConfirm('是否确认报价')).toBe(false)
  expect(dialogs.questions).toEqual([])
  void showConfirm({ text: '是否前往更新', outlivesScreen: true })
  expect([cancelDialogs(), dialogs.questions.length]).toEqual([false, 1])
  answerDialog(false)
})

test('nothing of a screen comes up over what the user has gone on to', () => {
  const screen = go(A)
  const [told, show] = [vi.fn(), vi.fn()]
  screen.frame = { cmfToast: told, cmfToastHide: () => {} }
  dialogs.loadingText = '加载中'
  const next = go(B)
  screen.open(A)
  expect(screens.top()).toBe(next)
  expect(dialogs.loadingText).toBe('')
  screen.checkSuccess({ res: 'f', msg: '库存不足' }, { show })
  expect(show).not.toHaveBeenCalled()
  expect(told).toHaveBeenCalledWith(expect.objectContaining({ mes: '库存不足' }))
})

test("the system's back closes what can only be confirmed, as its button does", async () => {
  const read = showAlert('请输入3-10位字符')
  systemBack()
  expect(await read).toBe(true)
})

test('what is opened before its room is known waits for it', async () => {
  const late = '/moduleIC/pages/goods/preview'
  let known = () => {}
  const coming = new Promise<void>((done) => (known = done))
  setScreensLoader(() => coming)
  openScreen(late)
  expect(paths()).not.toContain(late)
  registerRoutes({ [late]: { title: '', view } }, TABS.mall)
  known()
  await vi.waitFor(() => expect(paths()).toContain(late))
})

test('who signs in finds nothing of somebody else, but returns to the screen that has asked him to', async () => {
  const LOGIN = '/pages/personal/login'
  const signIn = (id: number) => {
    startSession({ data: 'session', msg: `key of ${id}` })
    setUser({ user: { id, uname: '' } })
  }
  const given = () => screens.aboveTab().map(({ route, query }) => [route.path, (query as { code: string }).code])
  const here = (): SavedScreen[] => JSON.parse(JSON.stringify(serializeStack()))
  go(A, { code: 'of nobody' })
  go(LOGIN)
  signIn(1)
  screens.top()!.back()
  expect(given()).toEqual([[A, 'of nobody']])

  go(A, { code: 'statement' })
  const asks = go(A, { code: 'asks' })
  windowStorage.set('chosen', 'by the first')
  go(LOGIN)
  suspendSession()
  signIn(1) // the same user again
  expect(windowStorage.get('chosen')).toBe('by the first')
  setUser({ user: { id: 7, uname: '' } }) // no sign-in has brought him
  expect(screens.aboveTab()).toContain(asks)
  const former = here()

  signIn(2)
  screens.top()!.back()
  expect(given()).toEqual([[A, 'asks']])
  expect(screens.top()).not.toBe(asks)
  expect(windowStorage.get('chosen')).toBe('')

  // The page is loaded anew after a sign-in in another window.
  const own = here()
  go(TABS.mall)
  windowStorage.set('chosen', 'by the first')
  restoreStack(former)
  expect([given(), windowStorage.get('chosen')]).toEqual([[], ''])
  restoreStack(own)
  expect([given(), screens.top()!.isRestored]).toEqual([[[A, 'asks']], true])
})

test('a page that is loaded anew opens its screens again, but no form that has just been sent', () => {
  go(A, { code: 'list' })
  go(B).state.done = true
  const kept: SavedScreen[] = JSON.parse(JSON.stringify(serializeStack()))
  go(TABS.mall)
  restoreStack(kept)
  expect(paths()).toEqual([TABS.mall, A])
})
