import { shallowReactive } from 'vue'
import { LOST, useScreen } from '../../shell/navigation'
import { server } from '../../shell/server'

export type Kept<T> = ReturnType<typeof useKept<T>>

/**
 * What the servers keep of a lot under a path. It is nothing until it has been read: what did not load must never be taken
 * for empty, and saved over. `read` makes of the answer's data what the screen holds.
 */
export function useKept<T>(path: string, read: (data: unknown) => T) {
  const screen = useScreen()
  const kept = shallowReactive({
    value: undefined as T | undefined,
    /** Why it could not be read. */
    why: '',
    load: () => inTurn(async () => void (kept.value === undefined && (await ask()))),
    /** Also when it is known already: it has changed. */
    again: () => inTurn(ask),
  })

  async function ask(): Promise<void> {
    kept.why = ''
    const answer = await server.get(path)
    if (answer?.res === 's' && !answer.response_status) return void (kept.value = read(answer.data))
    kept.why = answer ? answer.message || answer.msg || '数据错误' : LOST
    // What has never been there has a face of its own, which says that nobody answered.
    if (answer || kept.value !== undefined) screen.banner(kept.why)
  }

  let last: Promise<void> = Promise.resolve()
  /** One after the other, so that the newest answer stands. */
  const inTurn = (run: () => Promise<void>) => (last = last.then(run))

  return kept
}
