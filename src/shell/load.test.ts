import { beforeEach, expect, test, vi } from 'vitest'
import { createApp, effectScope, nextTick, ref } from 'vue'
import { watchSleep } from './clock'
import { useBack, useCountdown, useOnce, usePages } from './guards'
import { useLoad, useLookUp } from './load'
import { open, type Screen, screenKey, screens } from './navigation'
import { register, TABS } from './registry'
import type { Answer } from './server'

vi.stubGlobal('history', { pushState: () => {} })
const A = '/moduleIC/pages/list/enquiry_list'
const B = '/moduleIC/pages/list/offer_list'
const view = () => Promise.resolve({ default: {} })
register(Object.fromEntries([TABS.mall, A, B].map((path) => [path, { title: '', view }])), TABS.mall)

/** What a component does in its setup, on a screen that has just been opened. */
function on<T>(path: typeof A | typeof B, setup: () => T): T & { screen: Screen } {
  open(path)
  const screen = screens.top()!
  const made = createApp({})
    .provide(screenKey, screen)
    .runWithContext(() => effectScope().run(setup))
  screen.ready()
  return Object.assign(made as object, { screen }) as T & { screen: Screen }
}
beforeEach(() => open(TABS.mall))

const later = <T>() => {
  let answer!: (value: T) => void
  const promise = new Promise<T>((done) => (answer = done))
  return { promise, answer }
}

test('data stay where they stand, and what is refused is told there', async () => {
  const answers: (Answer<string[]> | undefined)[] = [
    undefined,
    { res: 'f', msg: '没有权限' },
    { res: 's', data: ['a'] },
    undefined,
    { res: 'f', msg: 'NO_ROLE' },
    { res: 's' },
  ]
  const load = on(A, () => useLoad(async () => answers.shift()))
  const seen: unknown[] = []
  while (true) {
    await load.load()
    seen.push([load.data, load.face.state, load.why, load.screen.told?.mes])
    if (!answers.length) break
  }
  expect(seen).toEqual([
    [undefined, 'failed', '没有权限', undefined], // the first came to nothing while the screen was being built
    [['a'], 'empty', '', undefined],
    [['a'], 'empty', '请检查网络后重试', undefined],
    [['a'], 'empty', '未知提示', '未知提示'],
    [['a'], 'empty', '', undefined],
  ])
})

test('a lost answer is asked for again by itself, as long as somebody looks', async () => {
  vi.useFakeTimers()
  const ask = vi.fn(async (): Promise<Answer<string> | undefined> => undefined)
  const load = on(A, () => useLoad(ask))
  await load.load()
  const before = ask.mock.calls.length
  open(B)
  screens.top()!.ready()
  await vi.advanceTimersByTimeAsync(4_000)
  expect([ask.mock.calls.length, load.face.state]).toEqual([before, 'failed'])
  screens.top()!.back() // it is read again as it comes back
  await vi.advanceTimersByTimeAsync(0)
  ask.mockResolvedValue({ res: 's', data: 'there' })
  await vi.advanceTimersByTimeAsync(3_000)
  expect([load.data, load.why, ask.mock.calls.length]).toEqual(['there', '', before + 2])

  // It isn't given up, and the network's return is the moment to ask.
  ask.mockResolvedValue(undefined)
  await load.load()
  await vi.advanceTimersByTimeAsync(600_000)
  ask.mockResolvedValueOnce(undefined).mockResolvedValue({ res: 's', data: 'late' })
  load.screen.emit('online') // its first requests often get lost, too
  await vi.advanceTimersByTimeAsync(3_000)
  expect(load.data).toBe('late')
  vi.useRealTimers()
})

test('what hangs when the network returns is asked for beside the first, and whichever answers first counts', async () => {
  const asked: ReturnType<typeof later<Answer<string> | undefined>>[] = []
  const ask = () => (asked.push(later()), asked.at(-1)!.promise)
  const load = on(A, () => useLoad(ask))
  await nextTick()
  load.screen.emit('online')
  expect(asked).toHaveLength(2)
  asked[0]!.answer(undefined) // the line that was dead breaks at last
  await nextTick()
  expect(load.face.state).toBe('loading')
  asked[1]!.answer({ res: 's', data: 'second' })
  await vi.waitFor(() => expect(load.data).toBe('second'))

  const again = load.load()
  await nextTick()
  load.screen.emit('online')
  asked[2]!.answer({ res: 's', data: 'first' })
  await again
  asked[3]!.answer({ res: 's', data: 'late' })
  load.screen.emit('online') // nobody waits any more
  await nextTick()
  expect([load.data, asked.length]).toEqual(['first', 4])

  const row = on(A, () => ({ lookUp: useLookUp() }))
  const found = row.lookUp(ask)
  row.screen.emit('online')
  asked[5]!.answer({ res: 's', data: 'its name' })
  expect((await found)?.data).toBe('its name')
})

test('one cause that refuses several loads is told once, and not beside a face that says it', async () => {
  const no = async (): Promise<Answer<string>> => ({ res: 'f', msg: '暂停服务' })
  const two = on(A, () => [useLoad(no, { tell: 'banner' }), useLoad(no, { tell: 'banner' })] as const)
  const said = vi.spyOn(two.screen, 'banner')
  await Promise.all([two[0].load(), two[1].load()])
  expect(said).toHaveBeenCalledTimes(1)
  two.screen.unsay(two.screen.told)
  two.screen.faceSays('暂停服务')
  await two[0].load()
  expect(said).toHaveBeenCalledTimes(1)
})

test('what a row needs is looked up until an answer comes, while its screen is in front and there is a network', async () => {
  vi.useFakeTimers()
  const ask = vi.fn(async (): Promise<Answer<string> | undefined> => undefined)
  const { lookUp } = on(A, () => ({ lookUp: useLookUp() }))
  const found = lookUp(ask)
  open(B)
  screens.top()!.ready()
  await vi.advanceTimersByTimeAsync(9_000)
  screens.top()!.back()
  vi.stubGlobal('navigator', { onLine: false })
  await vi.advanceTimersByTimeAsync(60_000) // however long the tunnel is, no try is wasted in it
  expect(ask).toHaveBeenCalledTimes(1)
  vi.stubGlobal('navigator', { onLine: true })
  ask.mockResolvedValue({ res: 's', data: 'there' })
  await vi.advanceTimersByTimeAsync(3_000)
  expect((await found)?.data).toBe('there')
  vi.useRealTimers()
})

test('so is a page of a list, and it joins those that stand', async () => {
  vi.useFakeTimers()
  const pages = [{ rows: [1], last: false }, undefined, { rows: [2], last: true }]
  const list = on(A, () => usePages<number>(async () => pages.shift()))
  await list.reload()
  await list.more()
  expect([list.rows.value, list.state.value]).toEqual([[1], 'stuck'])
  await vi.advanceTimersByTimeAsync(3_000)
  expect([list.rows.value, list.state.value]).toEqual([[1, 2], 'end'])
  vi.useRealTimers()
})

test('a refused page is asked for again by hand alone', async () => {
  const pages = [
    { rows: [1], last: false },
    { res: 'f' as const, msg: '暂停服务' },
    { rows: [2], last: true },
  ]
  const list = on(A, () => usePages<number>(async () => pages.shift()))
  await list.reload()
  await list.more()
  list.screen.emit('bottom')
  await nextTick()
  expect(pages).toHaveLength(1)
  await list.more()
  expect([list.rows.value, list.state.value]).toEqual([[1, 2], 'end'])
})

test('only the latest of two loads counts, and one that comes after the end counts for nothing', async () => {
  const [first, second, third] = [later<Answer<string>>(), later<Answer<string>>(), later<Answer<string>>()]
  const asked = [first, second, third]
  const load = on(A, () => useLoad(() => asked.shift()!.promise))
  const again = load.load()
  second.answer({ res: 's', data: 'new' })
  first.answer({ res: 's', data: 'old' })
  await again
  expect(load.data).toBe('new')
  void load.load()
  load.screen.back()
  third.answer({ res: 's', data: 'late' })
  await third.promise
  await nextTick()
  expect(load.data).toBe('new')
})

test.each([
  ['who stays', () => {}, true],
  ['who leaves the screen', (screen: Screen) => screen.back(), false],
  ['who goes on to another', () => (open(B), screens.top()!.ready()), false],
  ['who closes the sheet in which he tapped', (_: Screen, sheet: { value: boolean }) => (sheet.value = false), false],
  ['who opens another sheet', (_: Screen, __: unknown, other: { value: boolean }) => (other.value = true), true],
])('a tap goes on for %s: %#', async (_, does, goesOn) => {
  const [answer, sheet, other, changed] = [later<void>(), ref(true), ref(false), vi.fn()]
  const { screen, tap } = on(A, () => {
    useBack(sheet, false)
    useBack(other, false)
    const tap = useOnce(async () => {
      await screens.top()!.here(answer.promise)
      changed()
    })
    return { tap }
  })
  const done = tap()
  await nextTick()
  does(screen, sheet, other)
  answer.answer()
  await done
  expect([changed.mock.calls.length, tap.busy]).toEqual([goesOn ? 1 : 0, false])
})

test('a new try takes away its own last error, and an unread refusal is told on the screen that follows', async () => {
  const hidden = vi.fn()
  const { screen, tap } = on(A, () => ({ tap: useOnce(async () => void screens.top()!.took(answers.shift())) }))
  screen.frame = { cmfToast: () => {}, cmfToastHide: hidden }
  const answers: Answer[] = [{ res: 'f', msg: '密码错误' }, { res: 's' }, { res: 'f', msg: '订单已发货' }]
  await tap()
  expect(hidden).not.toHaveBeenCalled()
  await tap()
  expect(hidden).toHaveBeenCalledOnce()
  await tap()
  screen.replace(B)
  const next = screens.top()!
  next.ready()
  expect([next.route.path, next.told?.mes]).toEqual([B, '订单已发货'])
})

test('a countdown loses a second each second, whatever the clock says, and runs on while the phone sleeps', async () => {
  vi.useFakeTimers()
  const page = Object.assign(new EventTarget(), { hidden: false })
  vi.stubGlobal('document', page)
  watchSleep()
  const { left, start } = on(A, useCountdown)
  start(60)
  const leave = (hidden: boolean) => (
    Object.assign(page, { hidden }),
    page.dispatchEvent(new Event('visibilitychange'))
  )
  /** Puts the phone's clock forward or back; the page's own runs on, or has slept. */
  const after = async (seconds: number) => {
    vi.setSystemTime(Date.now() + seconds * 1_000)
    await vi.advanceTimersByTimeAsync(2_000)
    return left.value
  }
  expect([await after(-600), await after(600)]).toEqual([58, 56])
  leave(true)
  vi.setSystemTime(Date.now() + 20_000)
  leave(false)
  expect(await after(0)).toBe(34)
  leave(true)
  vi.setSystemTime(Date.now() - 600_000)
  leave(false)
  expect(await after(0)).toBe(32)
  vi.stubGlobal('document', undefined)
  vi.useRealTimers()
})
