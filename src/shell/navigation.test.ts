import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { open, type Screen, screens, systemBack } from './navigation'
import { register, TABS } from './registry'

vi.stubGlobal('history', { pushState: () => {} })
const view = () => Promise.resolve({ default: {} })
register(
  [...Object.values(TABS), '/a', '/b'].map((path) => ({ path, title: '', view })),
  TABS.mall,
)

const all = () => [...screens.roots(), ...screens.over()]
const paths = () => all().map(({ route }) => route.path)
/** The screen that has just been opened, as soon as its view stands. */
function stand(): Screen {
  const screen = screens.top()!
  screen.ready()
  return screen
}
function go(path: string, query = {}): Screen {
  open(path, query)
  return stand()
}

beforeEach(() => void go(TABS.mall))

test('a route can lie on the stack several times, and a covered screen gives way in its own place', () => {
  const first = go('/a', { id: 1 })
  const second = go('/b')
  const third = go('/a', { id: 2 })
  first.replace('/b', { id: undefined, n: 0 })
  expect(screens.over().map(({ route, query }) => [route.path, query])).toEqual([
    ['/b', { n: '0' }],
    ['/b', {}],
    ['/a', { id: '2' }],
  ])
  first.back()
  first.replace('/a')
  first.open('/a')
  expect(screens.top()).toBe(third)
  third.back(2)
  expect(all()).not.toContain(second)
  expect(paths()).toEqual([TABS.mall, '/b'])
})

test('screens hear that they are covered, shown again and closed, and their timers end', () => {
  vi.useFakeTimers()
  const heard: string[] = []
  const screen = go('/a')
  for (const event of ['show', 'hide', 'close'] as const) screen.on(event, () => heard.push(event))
  screen.every(1_000, () => heard.push('tick'))
  go('/b').back()
  vi.advanceTimersByTime(2_000)
  screen.back()
  vi.advanceTimersByTime(2_000)
  vi.useRealTimers()
  expect(heard).toEqual(['hide', 'show', 'tick', 'tick', 'hide', 'close'])
})

test('two quick taps open one screen, and a way back opens it anew', () => {
  open('/a')
  open('/a')
  expect(paths()).toEqual([TABS.mall, '/a'])
  stand().back()
  open('/a')
  expect(paths()).toEqual([TABS.mall, '/a'])
  open('/nowhere')
  expect(paths()).toEqual([TABS.mall, '/a'])
})

test('a tab closes what lies above the tabs, and the last screen gives way to the mall', () => {
  go('/a')
  const mine = go(TABS.personal)
  expect(paths()).toEqual([TABS.mall, TABS.personal])
  expect(systemBack()).toBe(false)
  mine.replace('/b')
  stand().back()
  expect(screens.top()!.route.path).toBe(TABS.mall)
  expect(paths()).toEqual([TABS.mall])
})

test("the system's back asks the screen first, and no part that has gone from it", () => {
  const screen = go('/a')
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
