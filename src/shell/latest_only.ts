import { useScreen } from './navigation'

/**
 * Only the latest of several loads counts. `await latest(work)` goes on with the answer, unless a newer load has started
 * or the screen has closed meanwhile: then what stands behind it never happens.
 */
export function useLatestOnly() {
  const screen = useScreen()
  let turn = 0
  screen.on('close', () => (turn = NaN))
  return <T>(work: Promise<T>): Promise<T> => {
    const mine = ++turn
    return new Promise((done, fail) =>
      work.then(
        (value) => mine === turn && done(value),
        (error) => mine === turn && fail(error),
      ),
    )
  }
}
