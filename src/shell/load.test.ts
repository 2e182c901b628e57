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

/** Opens a screen and runs `setup` on it, like the setup of a component. */
function onScreen<T>(path: typeof A | typeof B, setup: () => T): T & { screen: Screen } {
  openScreen(path)
  const screen = screens.top()!
  const result = createApp({})
    .provide(screenKey, screen)
    .runWithContext(() => effectScope().run(setup))
  screen.markBuilt()
  return Object.assign(result as object, { screen }) as T & { screen: Screen }
}
beforeEach(() => openScreen(TABS.mall))

const deferred = <T>() => {
  let answer!: (value: T) => void
  const promise = new Promise<T>((done) => (answer = done))
  return { promise, answer }
}

test('loaded data stay after a failed reload, and the screen shows the reason of a refusal', async () => {
  const answers: (ApiResponse<string[]> | undefined)[] = [
    undefined,
    { res: 'f', msg: '没有权限' },
    { res: 's', data: ['a'] },
    undefined,
    { res: 'f', msg: 'NO_ROLE' },
    { res: 's' },
  ]
  const load = onScreen(A, () => useLoad(async () => answers.shift()))
  const seen: unknown[] = []
  while (true) {
    await load.load()
    seen.push([load.data, load.placeholder.state, load.error, load.screen.lastMessage?.mes])
    if (!answers.length) break
  }
  expect(seen).toEqual([
    [undefined, 'failed', '没有权限', undefined], // the second response: the screen got the first when it opened
    [['a'], 'empty', '', undefined],
    [['a'], 'empty', '请检查网络后重试', undefined],
    [['a'], 'empty', '未知提示', '未知提示'],
    [['a'], 'empty', '', undefined],
  ])
})

test('a request with a lost response is repeated automatically while the screen is shown', async () => {
  vi.useFakeTimers()
  const ask = vi.fn(async (): Promise<ApiResponse<string> | undefined> => undefined)
  const load = onScreen(A, () => useLoad(ask))
  await load.load()
  const before = ask.mock.calls.length
  openScreen(B)
  screens.top()!.markBuilt()
  await vi.advanceTimersByTimeAsync(4_000)
  expect([ask.mock.calls.length, load.placeholder.state]).toEqual([before, 'failed'])
  screens.top()!.back() // the first screen is shown again, and loads again
  await vi.advanceTimersByTimeAsync(0)
  ask.mockResolvedValue({ res: 's', data: 'there' })
  await vi.advanceTimersByTimeAsync(3_000)
  expect([load.data, load.error, ask.mock.calls.length]).toEqual(['there', '', before + 2])

  // The app retries without end, and at once when the network returns.
  ask.mockResolvedValue(undefined)
  await load.load()
  await vi.advanceTimersByTimeAsync(600_000)
  ask.mockResolvedValueOnce(undefined).mockResolvedValue({ res: 's', data: 'late' })
  load.screen.emit('online') // the first requests on a returning network are often lost too
  await vi.advanceTimersByTimeAsync(3_000)
  expect(load.data).toBe('late')
  vi.useRealTimers()
})

test('a request that hangs when the network returns is sent a second time, and the first response counts', async () => {
  const asked: ReturnType<typeof deferred<ApiResponse<string> | undefined>>[] = []
  const ask = () => (asked.push(deferred()), asked.at(-1)!.promise)
  const load = onScreen(A, () => useLoad(ask))
  await nextTick()
  load.screen.emit('online')
  expect(asked).toHaveLength(2)
  asked[0]!.answer(undefined) // the request that was hanging fails at last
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
  load.screen.emit('online') // no request is running any more
  await nextTick()
  expect([load.data, asked.length]).toEqual(['first', 4])

  const row = onScreen(A, () => ({ lookUp: useRetry() }))
  const found = row.lookUp(ask)
  row.screen.emit('online')
  asked[5]!.answer({ res: 's', data: 'its name' })
  expect((await found)?.data).toBe('its name')
})

test('the banner shows the same refusal of several loads once, and not at all if a placeholder shows it', async () => {
  const no = async (): Promise<ApiResponse<string>> => ({ res: 'f', msg: '暂停服务' })
  const loads = onScreen(
    A,
    () => [useLoad(no, { reportErrorTo: 'banner' }), useLoad(no, { reportErrorTo: 'banner' })] as const,
  )
  const showBanner = vi.spyOn(loads.screen, 'showBanner')
  await Promise.all([loads[0].load(), loads[1].load()])
  expect(showBanner).toHaveBeenCalledTimes(1)
  loads.screen.clearMessage(loads.screen.lastMessage)
  loads.screen.placeholderShows('暂停服务')
  await loads[0].load()
  expect(showBanner).toHaveBeenCalledTimes(1)
})

test('lost details of a list row are requested again, but only while the screen is shown and the phone is online', async () => {
  vi.useFakeTimers()
  const ask = vi.fn(async (): Promise<ApiResponse<string> | undefined> => undefined)
  const { lookUp } = onScreen(A, () => ({ lookUp: useRetry() }))
  const found = lookUp(ask)
  openScreen(B)
  screens.top()!.markBuilt()
  await vi.advanceTimersByTimeAsync(9_000)
  screens.top()!.back()
  vi.stubGlobal('navigator', { onLine: false })
  await vi.advanceTimersByTimeAsync(60_000) // being offline uses up no retries, however long it lasts
  expect(ask).toHaveBeenCalledTimes(1)
  vi.stubGlobal('navigator', { onLine: true })
  ask.mockResolvedValue({ res: 's', data: 'there' })
  await vi.advanceTimersByTimeAsync(3_000)
  expect((await found)?.data).toBe('there')
  vi.useRealTimers()
})

test('if the next page of a list is lost, it is requested again and added to the loaded rows', async () => {
  vi.useFakeTimers()
  const pages = [{ rows: [1], last: false }, undefined, { rows: [2], last: true }]
  const list = onScreen(A, () => usePagedList<number>(async () => pages.shift()))
  await list.reload()
  await list.loadMore()
  expect([list.rows.value, list.state.value]).toEqual([[1], 'stuck'])
  await vi.advanceTimersByTimeAsync(3_000)
  expect([list.rows.value, list.state.value]).toEqual([[1, 2], 'end'])
  vi.useRealTimers()
})

test('a refused page is requested again only if the user taps retry', async () => {
  const pages = [
    { rows: [1], last: false },
    { res: 'f' as const, msg: '暂停服务' },
    { rows: [2], last: true },
  ]
  const list = onScreen(A, () => usePagedList<number>(async () => pages.shift()))
  await list.reload()
  await list.loadMore()
  list.screen.emit('bottom')
  await nextTick()
  expect(pages).toHaveLength(1)
  await list.loadMore()
  expect([list.rows.value, list.state.value]).toEqual([[1, 2], 'end'])
})

test('only the latest of two loads counts, and a response after the screen has closed is ignored', async () => {
  const [first, second, third] = [
    deferred<ApiResponse<string>>(),
    deferred<ApiResponse<string>>(),
    deferred<ApiResponse<string>>(),
  ]
  const asked = [first, second, third]
  const load = onScreen(A, () => useLoad(() => asked.shift()!.promise))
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
  ['continues if the user stays', () => {}, true],
  ['ends if the user leaves the screen', (screen: Screen) => screen.back(), false],
  ['ends if the user opens another screen', () => (openScreen(B), screens.top()!.markBuilt()), false],
  [
    'ends if the user closes the sheet with the tapped button',
    (_: Screen, sheet: { value: boolean }) => (sheet.value = false),
    false,
  ],
  [
    'continues if the user opens another sheet',
    (_: Screen, __: unknown, other: { value: boolean }) => (other.value = true),
    true,
  ],
])('the action of a tap %s', async (_, userActs, continues) => {
  const [answer, sheet, other, changed] = [deferred<void>(), ref(true), ref(false), vi.fn()]
  const { screen, tap } = onScreen(A, () => {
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
  userActs(screen, sheet, other)
  answer.answer()
  await done
  expect([changed.mock.calls.length, tap.busy]).toEqual([continues ? 1 : 0, false])
})

test('a new try hides the last error, and if another screen opens right after a refusal, it shows the refusal', async () => {
  const hidden = vi.fn()
  const { screen, tap } = onScreen(A, () => ({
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

test("a countdown ignores changes of the phone's clock, and keeps running while the phone sleeps", async () => {
  vi.useFakeTimers()
  const page = Object.assign(new EventTarget(), { hidden: false })
  vi.stubGlobal('document', page)
  addSleepToClock()
  const { left, start } = onScreen(A, useCountdown)
  start(60)
  const leave = (hidden: boolean) => (
    Object.assign(page, { hidden }),
    page.dispatchEvent(new Event('visibilitychange'))
  )
  /** Moves the phone's clock forward or back by `seconds`, then lets 2 seconds pass. Returns the countdown's value. */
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
