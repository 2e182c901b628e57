import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp, effectScope } from 'vue'
import { openScreen, screenKey, screens } from '../../shell/navigation'
import { registerRoutes, TABS } from '../../shell/route_registry'
import { useSocket } from './socket'

const lines: Line[] = []
/** Looks open for as long as nobody asks. */
class Line {
  static OPEN = 1
  readyState = 1
  onopen = () => {}
  close = vi.fn()
  send = vi.fn()
  constructor() {
    lines.push(this)
  }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('WebSocket', Line)
  vi.stubGlobal('addEventListener', () => {})
  vi.stubGlobal('history', { pushState: () => {} })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a line that is dead is replaced, though it looks open', async () => {
  registerRoutes({ [TABS.mall]: { title: '', view: () => Promise.resolve({ default: {} }) } }, TABS.mall)
  openScreen(TABS.mall)
  let alive = true
  const hearing = { hear: () => {}, opened: () => {}, probe: async () => alive || undefined }
  const channel = createApp({})
    .provide(screenKey, screens.top()!)
    .runWithContext(() => effectScope().run(() => useSocket('/a', hearing)))!
  channel.open()
  lines[0]!.onopen()
  await vi.advanceTimersByTimeAsync(40_000)
  expect(lines).toHaveLength(1)
  alive = false
  await vi.advanceTimersByTimeAsync(6_000)
  expect([lines.length, lines[0]!.close.mock.calls.length]).toEqual([2, 1])
})
