import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { s_time } from '../../common/time'
import { setClock } from './clock'

beforeEach(() => void vi.useFakeTimers({ now: 1_000_000 }))
afterEach(() => void vi.useRealTimers())

test('the clock follows the servers, and slow answers leave it alone', () => {
  setClock(1_090_000, 1_000_000 - 40)
  expect(s_time()).toBe(1_090_020)
  setClock(1_087_500, 1_000_000 - 3_000) // under way for three seconds
  expect(s_time()).toBe(1_090_020)
  setClock(5_000_000, 1_000_000 - 40)
  expect(s_time()).toBe(5_000_020)
  setClock(undefined, 0)
  expect(s_time()).toBe(5_000_020)
})
