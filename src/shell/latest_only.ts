import { useScreen } from './navigation'

/**
 * Returns a function `latest` for requests of which only the newest counts, such as searches while the user types.
 * `await latest(request)` returns the response. If a newer request has started or the screen has closed meanwhile, the
 * promise never resolves, so the code after the `await` doesn't run.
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
