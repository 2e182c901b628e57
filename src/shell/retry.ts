import { useScreen } from './navigation'
import { type ApiResponse, errorTextOf } from './server'
import { retryAfterRenewal } from './session'

/** So long after a lost answer it is asked for again by itself, in milliseconds; then always after the last of them. */
export const RETRY_DELAYS = [3_000, 6_000, 12_000, 24_000]

/**
 * Repeats a request whose response got lost while the screen shows, and at once when the network returns. `scheduleRetry`
 * plans the next try, `cancelRetry` ends them; a screen that comes back calls `retryNow`.
 */
export function useRetryTimer(ask: () => unknown) {
  const screen = useScreen()
  let tries = 0
  let stop: (() => void) | undefined
  const retryNow = () => void (stop && screen.state.shown && ask())
  /** Asks once more for what is being read. */
  let beside: (() => void) | undefined
  screen.on('online', () => {
    tries = 0
    if (beside) beside()
    else retryNow()
  })
  return {
    retryNow,
    scheduleRetry(): void {
      stop?.()
      stop = screen.after(RETRY_DELAYS[Math.min(tries++, RETRY_DELAYS.length - 1)]!, retryNow)
    },
    cancelRetry(): void {
      stop?.()
      stop = undefined
      tries = 0
    },
    /** What is being read is asked for once more when the network returns; see `raceWithRefetch`. */
    loadOrRefetch<T>(ask: () => Promise<T | undefined>): Promise<T | undefined> {
      const { response, refetch } = raceWithRefetch(ask)
      beside = refetch
      return response.finally(() => beside === refetch && (beside = undefined))
    },
  }
}

/**
 * A request can hang for its whole minute although the line has long been back. So when the network returns, what is still
 * being read is asked for again, beside the first, and whichever answers first counts. It must change nothing.
 */
export function raceWithRefetch<T>(ask: () => Promise<T | undefined>) {
  let refetch!: () => void
  const response = new Promise<T | undefined>((done, fail) => {
    let last: Promise<T | undefined>
    refetch = () => {
      const asked = (last = retryAfterRenewal(ask, (answer) => (answer as ApiResponse | undefined)?.res === 'f'))
      asked.then((answer) => (answer || asked === last) && done(answer), fail)
    }
    refetch()
  })
  return { response, refetch }
}

/**
 * For what is looked up for the rows of a list: where an answer got lost it is asked for again by itself, as long as somebody
 * looks, and what hangs is asked for beside it when the network returns. Nothing comes of it once the screen has closed. A
 * refusal is told only `aloud`.
 */
export function useRetry(how?: 'aloud') {
  const screen = useScreen()
  function read<T>(ask: () => Promise<ApiResponse<T> | undefined>): Promise<ApiResponse<T> | undefined> {
    const { response, refetch } = raceWithRefetch(ask)
    return response.finally(screen.on('online', refetch))
  }
  return async <T>(ask: () => Promise<ApiResponse<T> | undefined>): Promise<ApiResponse<T> | undefined> => {
    let response = await read(ask)
    for (const pause of RETRY_DELAYS) {
      if (response) break
      do await screen.wait(pause)
      while (!screen.state.shown || navigator.onLine === false)
      response = await read(ask)
    }
    if (how && response && response.res !== 's') await screen.showLoadError(errorTextOf(response))
    return response
  }
}

export type Retry = ReturnType<typeof useRetry>
