import { s_time, setServerTime } from '../../common/time'
import { monotonicNow } from '../../shell/monotonic_clock'

/**
 * Sets the clock by an answer that was asked for at `sent`, on this device's clock. When it arrives, the servers' clock
 * stands somewhere between its `server_time` and that plus the whole trip: a slow answer that says nothing new must not
 * put a good clock back.
 */
export function setClock(server_time: number | undefined, sent: number): void {
  if (!server_time) return
  const trip = monotonicNow() - sent
  const now = s_time()
  const fits = now >= server_time && now <= server_time + trip
  setServerTime(fits ? now : server_time + trip / 2) // what fits is kept, too: the phone's own clock can be put back
}

/** An answer by which the clock is set: `syncClock(askLot(id))`. */
export async function syncClock<A extends { server_time?: number }>(
  asking: Promise<A | undefined>,
): Promise<A | undefined> {
  const sent = monotonicNow()
  const answer = await asking
  setClock(answer?.server_time, sent)
  return answer
}
