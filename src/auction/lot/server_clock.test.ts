import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { s_time } from '../../common/time'
import { monotonicNow } from '../../shell/monotonic_clock'
import { setClock } from './server_clock'

beforeEach(() => void vi.useFakeTimers({ now: 1_000_000 }))
afterEach(() => void vi.useRealTimers())

test('the clock follows the servers, and neither slow responses nor a changed phone clock disturb it', () => {
  const now = monotonicNow()
  vi.setSystemTime(now)
  setClock(now - 20, now - 40) // from now on, the phone's clock doesn't matter
  vi.setSystemTime(400_000)
  expect(s_time()).toBe(now)
  setClock(1_090_000, now - 40)
  expect(s_time()).toBe(1_090_020)
  setClock(1_087_500, now - 3_000) // a slow response doesn't change the clock
  expect(s_time()).toBe(1_090_020)
  setClock(5_000_000, now - 40)
  expect(s_time()).toBe(5_000_020)
  setClock(undefined, 0)
  expect(s_time()).toBe(5_000_020)
})
