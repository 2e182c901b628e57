import { useScreen } from '../shell/navigation'
import { type PagedListOptions, usePagedList } from '../shell/paged_list'
import type { ApiResponse } from '../shell/server'

interface Item {
  id: number | string
}

/**
 * `usePagedList` for a list that rows can leave. Those behind them move up on the server, so the next page to ask for is the
 * one in which the shown rows end: it adds what isn't there yet, made ready by `show`. `ask` can give the answer that
 * brought none, as there.
 */
export function usePagesWithRemoval<Sent extends Item, Row extends Item>(
  size: number,
  ask: (page: number) => Promise<{ list: Sent[]; last: boolean } | ApiResponse | undefined>,
  show: (arrived: Sent[]) => Row[],
  options: Pick<PagedListOptions<Row>, 'atBottom'> & {
    /** Whether a shown row is still in the server's list. */
    isListed?: (row: Row) => boolean
  } = {},
) {
  const { isListed = () => true } = options
  const screen = useScreen()
  const { rows, state, placeholder, reload } = usePagedList(load, options)

  async function load(page: number): Promise<{ rows: Row[]; last: boolean } | ApiResponse | undefined> {
    let next = page === 1 ? 1 : Math.floor(rows.value.filter(isListed).length / size) + 1
    while (true) {
      const response = await ask(next++)
      if (!response || !('list' in response)) return response
      const there = new Set(page === 1 ? [] : rows.value.map(({ id }) => id))
      const fresh = response.list.filter(({ id }) => !there.has(id))
      if (fresh.length || response.last) return { rows: show(fresh), last: response.last }
    }
  }

  return {
    rows,
    state,
    placeholder,
    reload,
    /** Rows that have left the list. What comes behind them is loaded where they leave room. */
    removeRows(...gone: Row[]): void {
      rows.value = rows.value.filter((row) => !gone.includes(row))
      if (rows.value.length) return void (state.value === 'more' && screen.checkBottom())
      if (state.value === 'end') state.value = 'empty'
      else void reload()
    },
  }
}
