import { s_time, setServerTime } from '../../common/time'
import { monotonicNow } from '../../shell/monotonic_clock'

/**
 * Sets the app's clock by `server_time`, the servers' time in a response. `sent`: `monotonicNow()` when the request was
 * sent. A clock that is ahead of `server_time` by no more than the request's duration may be right, so it is kept:
 * adjusting it to a slow response would only make it less exact.
 */
export function setClock(server_time: number | undefined, sent: number): void {
  if (!server_time) return
  const duration = monotonicNow() - sent
  const now = s_time()
  const fits = now >= server_time && now <= server_time + duration
  // Also called if the clock is kept (`fits`): before the first call, the app's clock simply follows the phone's clock,
  // which the user can change. After the call, it no longer does.
  setServerTime(fits ? now : server_time + duration / 2)
}

/** Waits for a response, sets the app's clock by its `server_time`, and returns the response. */
export async function syncClock<A extends { server_time?: number }>(
  request: Promise<A | undefined>,
): Promise<A | undefined> {
  const sent = monotonicNow()
  const response = await request
  setClock(response?.server_time, sent)
  return response
}
