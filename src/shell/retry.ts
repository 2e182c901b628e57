import { useScreen } from './navigation'
import { type ApiResponse, errorTextOf } from './server'
import { retryAfterRenewal } from './session'

/** Delays between automatic retries after a lost response, in ms. The last one repeats. */
export const RETRY_DELAYS = [3_000, 6_000, 12_000, 24_000]

/**
 * Repeats a request whose response was lost, after a delay or as soon as the network returns, but only while the screen
 * is shown. `scheduleRetry` plans the next try, and `cancelRetry` cancels it. When the screen is shown again, call
 * `retryNow`, which sends the request if a retry is planned.
 */
export function useRetryTimer(ask: () => unknown) {
  const screen = useScreen()
  let tryCount = 0
  let cancelTimer: (() => void) | undefined
  const retryNow = () => void (cancelTimer && screen.state.shown && ask())
  /** Sends the running request again, which may hang after the network was gone. Undefined if no request is running. */
  let refetchRunning: (() => void) | undefined
  screen.on('online', () => {
    tryCount = 0
    if (refetchRunning) refetchRunning()
    else retryNow()
  })
  return {
    retryNow,
    scheduleRetry(): void {
      cancelTimer?.()
      cancelTimer = screen.after(RETRY_DELAYS[Math.min(tryCount++, RETRY_DELAYS.length - 1)]!, retryNow)
    },
    cancelRetry(): void {
      cancelTimer?.()
      cancelTimer = undefined
      tryCount = 0
    },
    /** Sends a request. If the network returns before the response, sends the request again; see `raceWithRefetch`. */
    loadOrRefetch<T>(ask: () => Promise<T | undefined>): Promise<T | undefined> {
      const { response, refetch } = raceWithRefetch(ask)
      refetchRunning = refetch
      return response.finally(() => refetchRunning === refetch && (refetchRunning = undefined))
    },
  }
}

/**
 * Sends a request, and also returns a function `refetch` that sends it again while it is still running. The first
 * response counts. Call `refetch` when the network returns, because a request that was sent before can hang for a
 * minute. `ask` must not change any data.
 */
export function raceWithRefetch<T>(ask: () => Promise<T | undefined>) {
  let refetch!: () => void
  const response = new Promise<T | undefined>((done, fail) => {
    let last: Promise<T | undefined>
    refetch = () => {
      const attempt = (last = retryAfterRenewal(ask, (answer) => (answer as ApiResponse | undefined)?.res === 'f'))
      attempt.then((answer) => (answer || attempt === last) && done(answer), fail)
    }
    refetch()
  })
  return { response, refetch }
}

/**
 * Returns a function that sends a request, and repeats it up to four times if the response is lost. Lists use it to
 * load details of their rows. Retries wait until the screen is shown and the phone is online. If the screen closes
 * before a retry, the promise never resolves. With `aloud`, the banner shows why a request was refused.
 */
export function useRetry(mode?: 'aloud') {
  const screen = useScreen()
  function fetchOnce<T>(ask: () => Promise<ApiResponse<T> | undefined>): Promise<ApiResponse<T> | undefined> {
    const { response, refetch } = raceWithRefetch(ask)
    return response.finally(screen.on('online', refetch))
  }
  return async <T>(ask: () => Promise<ApiResponse<T> | undefined>): Promise<ApiResponse<T> | undefined> => {
    let response = await fetchOnce(ask)
    for (const pause of RETRY_DELAYS) {
      if (response) break
      do await screen.wait(pause)
      while (!screen.state.shown || navigator.onLine === false)
      response = await fetchOnce(ask)
    }
    if (mode && response && response.res !== 's') await screen.showLoadError(errorTextOf(response))
    return response
  }
}

export type Retry = ReturnType<typeof useRetry>
