import { s_time, setServerTime } from '../../common/time'
import { monotonicNow } from '../../shell/monotonic_clock'

/**
 * Sets the app's clock by the `server_time` of a response. `sent`: `monotonicNow()` when the request was sent. The
 * servers' time is now between `server_time` and `server_time` plus the duration of the request. A clock within this
 * range stays as it is: a slow response would only make it less exact.
 */
export function setClock(server_time: number | undefined, sent: number): void {
  if (!server_time) return
  const duration = monotonicNow() - sent
  const now = s_time()
  const fits = now >= server_time && now <= server_time + duration
  // Also saves an unchanged time: before the first call, the app uses the phone's clock, which the user can change.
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
