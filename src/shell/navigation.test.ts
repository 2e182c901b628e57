import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { ofWindow } from '../platform/storage'
import { type Kept, open, openScreens, reopen, type Screen, screens, systemBack } from './navigation'
import { ask, decline, over, settle, tell } from './over'
import { register, registerSoon, TABS } from './registry'
import type { Path, QueryOf } from './routes'
import { leaveSession, setUser, takeOverSession } from './store'

vi.stubGlobal('history', { pushState: () => {} })
const A = '/moduleIC/pages/list/enquiry_list'
const B = '/moduleIC/pages/list/offer_list'
const view = () => Promise.resolve({ default: {} })
const routes: Path[] = [...Object.values(TABS), A, B, '/pages/personal/login']
register(Object.fromEntries(routes.map((path) => [path, { title: '', view }])), TABS.mall)

const all = () => [...screens.roots(), ...screens.over()]
const paths = () => all().map(({ route }) => route.path)
/** The screen that has just been opened, as soon as its view stands. */
function stand(): Screen {
  const screen = screens.top()!
  screen.ready()
  return screen
}
function go<P extends Path>(path: P, ...query: QueryOf<P>): Screen {
  open(path, ...query)
  return stand()
}

beforeEach(() => void go(TABS.mall))

test('a route can lie on the stack several times, and a covered screen gives way in its own place', () => {
  const first = go(A, { code: 'first' })
  const second = go(B)
  const third = go(A, { code: 'third' })
  first.replace(B, { code: undefined, type: 0 })
  expect(screens.over().map(({ route, given }) => [route.path, given])).toEqual([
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
  open(A)
  open(A)
  expect(paths()).toEqual([TABS.mall, A])
  stand().back()
  open(A)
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
  over.busy = '登录中'
  systemBack()
  expect(over.busy).toBe('')
  expect(screens.top()).toBe(screen)
  systemBack()
  expect(paths()).toEqual([TABS.mall])
  expect(heard).toEqual(['hide'])
  expect(report).toHaveBeenCalledOnce()
})

test('who has gone on to another screen is not asked there what the former one wanted to know', async () => {
  const screen = go(A)
  const asked = screen.ask('是否确认报价')
  expect(over.questions).toHaveLength(1)
  systemBack()
  expect(await asked).toBe(false)
  screen.back()
  expect(await screen.ask('是否确认报价')).toBe(false)
  expect(over.questions).toEqual([])
  void ask({ text: '是否前往更新', ofApp: true })
  expect([decline(), over.questions.length]).toEqual([false, 1])
  settle(false)
})

test('nothing of a screen comes up over what the user has gone on to', () => {
  const screen = go(A)
  const [told, say] = [vi.fn(), vi.fn()]
  screen.frame = { cmfToast: told, cmfToastHide: () => {} }
  over.busy = '加载中'
  const next = go(B)
  screen.open(A)
  expect(screens.top()).toBe(next)
  expect(over.busy).toBe('')
  screen.took({ res: 'f', msg: '库存不足' }, { say })
  expect(say).not.toHaveBeenCalled()
  expect(told).toHaveBeenCalledWith(expect.objectContaining({ mes: '库存不足' }))
})

test("the system's back closes what can only be confirmed, as its button does", async () => {
  const read = tell('请输入3-10位字符')
  systemBack()
  expect(await read).toBe(true)
})

test('what is opened before its room is known waits for it', async () => {
  const late = '/moduleIC/pages/goods/preview'
  let known = () => {}
  const coming = new Promise<void>((done) => (known = done))
  registerSoon(() => coming)
  open(late)
  expect(paths()).not.toContain(late)
  register({ [late]: { title: '', view } }, TABS.mall)
  known()
  await vi.waitFor(() => expect(paths()).toContain(late))
})

test('who signs in finds nothing of somebody else, but returns to the screen that has asked him to', async () => {
  const LOGIN = '/pages/personal/login'
  const signIn = (id: number) => {
    takeOverSession({ data: 'session', msg: `key of ${id}` })
    setUser({ user: { id, uname: '' } })
  }
  const given = () => screens.over().map(({ route, query }) => [route.path, (query as { code: string }).code])
  const here = (): Kept[] => JSON.parse(JSON.stringify(openScreens()))
  go(A, { code: 'of nobody' })
  go(LOGIN)
  signIn(1)
  screens.top()!.back()
  expect(given()).toEqual([[A, 'of nobody']])

  go(A, { code: 'statement' })
  const asks = go(A, { code: 'asks' })
  ofWindow.set('chosen', 'by the first')
  go(LOGIN)
  leaveSession()
  signIn(1) // the same user again
  expect(ofWindow.get('chosen')).toBe('by the first')
  setUser({ user: { id: 7, uname: '' } }) // no sign-in has brought him
  expect(screens.over()).toContain(asks)
  const former = here()

  signIn(2)
  screens.top()!.back()
  expect(given()).toEqual([[A, 'asks']])
  expect(screens.top()).not.toBe(asks)
  expect(ofWindow.get('chosen')).toBe('')

  // The page is loaded anew after a sign-in in another window.
  const own = here()
  go(TABS.mall)
  ofWindow.set('chosen', 'by the first')
  reopen(former)
  expect([given(), ofWindow.get('chosen')]).toEqual([[], ''])
  reopen(own)
  expect([given(), screens.top()!.reopened]).toEqual([[[A, 'asks']], true])
})

test('a page that is loaded anew opens its screens again, but no form that has just been sent', () => {
  go(A, { code: 'list' })
  go(B).state.done = true
  const kept: Kept[] = JSON.parse(JSON.stringify(openScreens()))
  go(TABS.mall)
  reopen(kept)
  expect(paths()).toEqual([TABS.mall, A])
})
