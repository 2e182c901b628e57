import { type PagesOptions, usePages } from '../shell/guards'
import { useScreen } from '../shell/navigation'
import type { Answer } from '../shell/server'

interface Item {
  id: number | string
}

/**
 * `usePages` for a list that rows can leave. Those behind them move up on the server, so the next page to ask for is the
 * one in which the shown rows end: it adds what isn't there yet, made ready by `show`. `ask` can give the answer that
 * brought none, as there.
 */
export function useShrinking<Sent extends Item, Row extends Item>(
  size: number,
  ask: (page: number) => Promise<{ list: Sent[]; last: boolean } | Answer | undefined>,
  show: (arrived: Sent[]) => Row[],
  options: Pick<PagesOptions<Row>, 'atBottom'> & {
    /** Whether a shown row is still in the server's list. */
    belongs?: (row: Row) => boolean
  } = {},
) {
  const { belongs = () => true } = options
  const screen = useScreen()
  const { rows, state, face, reload } = usePages(load, options)

  async function load(page: number): Promise<{ rows: Row[]; last: boolean } | Answer | undefined> {
    let next = page === 1 ? 1 : Math.floor(rows.value.filter(belongs).length / size) + 1
    while (true) {
      const answer = await ask(next++)
      if (!answer || !('list' in answer)) return answer
      const there = new Set(page === 1 ? [] : rows.value.map(({ id }) => id))
      const fresh = answer.list.filter(({ id }) => !there.has(id))
      if (fresh.length || answer.last) return { rows: show(fresh), last: answer.last }
    }
  }

  return {
    rows,
    state,
    face,
    reload,
    /** Rows that have left the list. What comes behind them is loaded where they leave room. */
    take(...gone: Row[]): void {
      rows.value = rows.value.filter((row) => !gone.includes(row))
      if (rows.value.length) return void (state.value === 'more' && screen.grown())
      if (state.value === 'end') state.value = 'empty'
      else void reload()
    },
  }
}
