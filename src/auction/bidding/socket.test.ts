import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp, effectScope } from 'vue'
import { openScreen, screenKey, screens } from '../../shell/navigation'
import { registerRoutes, TABS } from '../../shell/route_registry'
import { useSocket } from './socket'

const sockets: FakeSocket[] = []
/** A fake WebSocket that always looks open, even when the server can no longer be reached. */
class FakeSocket {
  static OPEN = 1
  readyState = 1
  onopen = () => {}
  close = vi.fn()
  send = vi.fn()
  constructor() {
    sockets.push(this)
  }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('WebSocket', FakeSocket)
  vi.stubGlobal('addEventListener', () => {})
  vi.stubGlobal('history', { pushState: () => {} })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a dead socket is replaced although it looks open', async () => {
  registerRoutes({ [TABS.mall]: { title: '', view: () => Promise.resolve({ default: {} }) } }, TABS.mall)
  openScreen(TABS.mall)
  let isReachable = true
  const options = { hear: () => {}, opened: () => {}, probe: async () => isReachable || undefined }
  const channel = createApp({})
    .provide(screenKey, screens.top()!)
    .runWithContext(() => effectScope().run(() => useSocket('/a', options)))!
  channel.open()
  sockets[0]!.onopen()
  await vi.advanceTimersByTimeAsync(40_000)
  expect(sockets).toHaveLength(1)
  isReachable = false
  await vi.advanceTimersByTimeAsync(6_000)
  expect([sockets.length, sockets[0]!.close.mock.calls.length]).toEqual([2, 1])
})
