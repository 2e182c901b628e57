import { beforeEach, expect, test, vi } from 'vitest'
import { createApp, effectScope, nextTick, ref } from 'vue'
import { useCloseOnBack } from './close_on_back'
import { useLoad } from './load'
import { addSleepToClock } from './monotonic_clock'
import { openScreen, type Screen, screenKey, screens } from './navigation'
import { usePagedList } from './paged_list'
import { useRetry } from './retry'
import { registerRoutes, TABS } from './route_registry'
import type { ApiResponse } from './server'
import { useTapAction } from './tap_action'
import { useCountdown } from './timers'

vi.stubGlobal('history', { pushState: () => {} })
const A = '/moduleIC/pages/list/enquiry_list'
const B = '/moduleIC/pages/list/offer_list'
const view = () => Promise.resolve({ default: {} })
registerRoutes(Object.fromEntries([TABS.mall, A, B].map((path) => [path, { title: '', view }])), TABS.mall)

/** What a component does in its setup, on a screen that has just been opened. */
function on<T>(path: typeof A | typeof B, setup: () => T): T & { screen: Screen } {
  openScreen(path)
  const screen = screens.top()!
  const made = createApp({})
    .provide(screenKey, screen)
    .runWithContext(() => effectScope().run(setup))
  screen.markBuilt()
  return Object.assign(made as object, { screen }) as T & { screen: Screen }
}
beforeEach(() => openScreen(TABS.mall))

const later = <T>() => {
  let answer!: (value: T) => void
  const promise = new Promise<T>((done) => (answer = done))
  return { promise, answer }
}

test('data stay where they stand, and what is refused is told there', async () => {
  const answers: (ApiResponse<string[]> | undefined)[] = [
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
    seen.push([load.data, load.placeholder.state, load.error, load.screen.lastMessage?.mes])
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
  const ask = vi.fn(async (): Promise<ApiResponse<string> | undefined> => undefined)
  const load = on(A, () => useLoad(ask))
  await load.load()
  const before = ask.mock.calls.length
  openScreen(B)
  screens.top()!.markBuilt()
  await vi.advanceTimersByTimeAsync(4_000)
  expect([ask.mock.calls.length, load.placeholder.state]).toEqual([before, 'failed'])
  screens.top()!.back() // it is read again as it comes back
  await vi.advanceTimersByTimeAsync(0)
  ask.mockResolvedValue({ res: 's', data: 'there' })
  await vi.advanceTimersByTimeAsync(3_000)
  expect([load.data, load.error, ask.mock.calls.length]).toEqual(['there', '', before + 2])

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
  const asked: ReturnType<typeof later<ApiResponse<string> | undefined>>[] = []
  const ask = () => (asked.push(later()), asked.at(-1)!.promise)
  const load = on(A, () => useLoad(ask))
  await nextTick()
  load.screen.emit('online')
  expect(asked).toHaveLength(2)
  asked[0]!.answer(undefined) // the line that was dead breaks at last
  await nextTick()
  expect(load.placeholder.state).toBe('loading')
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

  const row = on(A, () => ({ lookUp: useRetry() }))
  const found = row.lookUp(ask)
  row.screen.emit('online')
  asked[5]!.answer({ res: 's', data: 'its name' })
  expect((await found)?.data).toBe('its name')
})

test('one cause that refuses several loads is told once, and not beside a face that says it', async () => {
  const no = async (): Promise<ApiResponse<string>> => ({ res: 'f', msg: '暂停服务' })
  const two = on(A, () => [useLoad(no, { reportErrorTo: 'banner' }), useLoad(no, { reportErrorTo: 'banner' })] as const)
  const said = vi.spyOn(two.screen, 'showBanner')
  await Promise.all([two[0].load(), two[1].load()])
  expect(said).toHaveBeenCalledTimes(1)
  two.screen.clearMessage(two.screen.lastMessage)
  two.screen.placeholderShows('暂停服务')
  await two[0].load()
  expect(said).toHaveBeenCalledTimes(1)
})

test('what a row needs is looked up until an answer comes, while its screen is in front and there is a network', async () => {
  vi.useFakeTimers()
  const ask = vi.fn(async (): Promise<ApiResponse<string> | undefined> => undefined)
  const { lookUp } = on(A, () => ({ lookUp: useRetry() }))
  const found = lookUp(ask)
  openScreen(B)
  screens.top()!.markBuilt()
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
  const list = on(A, () => usePagedList<number>(async () => pages.shift()))
  await list.reload()
  await list.loadMore()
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
  const list = on(A, () => usePagedList<number>(async () => pages.shift()))
  await list.reload()
  await list.loadMore()
  list.screen.emit('bottom')
  await nextTick()
  expect(pages).toHaveLength(1)
  await list.loadMore()
  expect([list.rows.value, list.state.value]).toEqual([[1, 2], 'end'])
})

test('only the latest of two loads counts, and one that comes after the end counts for nothing', async () => {
  const [first, second, third] = [
    later<ApiResponse<string>>(),
    later<ApiResponse<string>>(),
    later<ApiResponse<string>>(),
  ]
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
  ['who goes on to another', () => (openScreen(B), screens.top()!.markBuilt()), false],
  ['who closes the sheet in which he tapped', (_: Screen, sheet: { value: boolean }) => (sheet.value = false), false],
  ['who opens another sheet', (_: Screen, __: unknown, other: { value: boolean }) => (other.value = true), true],
])('a tap goes on for %s: %#', async (_, does, goesOn) => {
  const [answer, sheet, other, changed] = [later<void>(), ref(true), ref(false), vi.fn()]
  const { screen, tap } = on(A, () => {
    useCloseOnBack(sheet, false)
    useCloseOnBack(other, false)
    const tap = useTapAction(async () => {
      await screens.top()!.ifStillHere(answer.promise)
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
  const { screen, tap } = on(A, () => ({
    tap: useTapAction(async () => void screens.top()!.checkSuccess(answers.shift())),
  }))
  screen.frame = { cmfToast: () => {}, cmfToastHide: hidden }
  const answers: ApiResponse[] = [{ res: 'f', msg: '密码错误' }, { res: 's' }, { res: 'f', msg: '订单已发货' }]
  await tap()
  expect(hidden).not.toHaveBeenCalled()
  await tap()
  expect(hidden).toHaveBeenCalledOnce()
  await tap()
  screen.replace(B)
  const next = screens.top()!
  next.markBuilt()
  expect([next.route.path, next.lastMessage?.mes]).toEqual([B, '订单已发货'])
})

test('a countdown loses a second each second, whatever the clock says, and runs on while the phone sleeps', async () => {
  vi.useFakeTimers()
  const page = Object.assign(new EventTarget(), { hidden: false })
  vi.stubGlobal('document', page)
  addSleepToClock()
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
