import { s_time, setServerTime } from '../../common/time'
import { monotonicNow } from '../../shell/monotonic_clock'

/**
 * Sets the app's clock by the `server_time` of a response. `sent`: `monotonicNow()` when the request was sent. On
 * arrival, `server_time` may be outdated by up to the duration of the request. If the clock is ahead of it by no more
 * than that, the clock isn't changed, because a slow response would only make it less exact.
 */
export function setClock(server_time: number | undefined, sent: number): void {
  if (!server_time) return
  const duration = monotonicNow() - sent
  const now = s_time()
  const fits = now >= server_time && now <= server_time + duration
  // Also saves an unchanged time: without a saved time, the app would use the phone's clock, which the user can change.
  setServerTime(fits ? now : server_time + duration / 2)
}

/** Waits for a response and sets the app's clock by it: `await syncClock(askLot(id))`. */
export async function syncClock<A extends { server_time?: number }>(
  request: Promise<A | undefined>,
): Promise<A | undefined> {
  const sent = monotonicNow()
  const response = await request
  setClock(response?.server_time, sent)
  return response
}
