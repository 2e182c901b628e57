import { useScreen } from './navigation'

/**
 * Returns a function for loads of which only the latest counts. `await latest(work)` returns the result, unless a newer
 * load has started or the screen has closed meanwhile: then it never resolves, so the code after it doesn't run.
 */
export function useLatestOnly() {
  const screen = useScreen()
  let latestId = 0
  screen.on('close', () => (latestId = NaN))
  return <T>(work: Promise<T>): Promise<T> => {
    const id = ++latestId
    return new Promise((done, fail) =>
      work.then(
        (value) => id === latestId && done(value),
        (error) => id === latestId && fail(error),
      ),
    )
  }
}
