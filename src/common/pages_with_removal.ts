import { useScreen } from '../shell/navigation'
import { type PagedListOptions, usePagedList } from '../shell/paged_list'
import type { ApiResponse } from '../shell/server'

interface Item {
  id: number | string
}

/**
 * Like `usePagedList`, for lists from which rows can be removed. After a removal, later rows may move to an earlier page on
 * the server. So the next page number is computed from the number of shown rows, and rows already shown are skipped.
 *
 * `ask` loads a page, or returns the failed response. `show` turns the new records into rows.
 */
export function usePagesWithRemoval<Sent extends Item, Row extends Item>(
  size: number,
  ask: (page: number) => Promise<{ list: Sent[]; last: boolean } | ApiResponse | undefined>,
  show: (arrived: Sent[]) => Row[],
  options: Pick<PagedListOptions<Row>, 'atBottom'> & {
    /**
     * Returns whether a shown row is still in the server's list. A row can stay on the screen although a change has removed
     * it from that list. Such rows mustn't count when the next page number is computed.
     */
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
      const shownIds = new Set(page === 1 ? [] : rows.value.map(({ id }) => id))
      const fresh = response.list.filter(({ id }) => !shownIds.has(id))
      if (fresh.length || response.last) return { rows: show(fresh), last: response.last }
    }
  }

  return {
    rows,
    state,
    placeholder,
    reload,
    /** Removes rows from the list, and loads further ones if the screen is no longer full. */
    removeRows(...removed: Row[]): void {
      rows.value = rows.value.filter((row) => !removed.includes(row))
      if (rows.value.length) return void (state.value === 'more' && screen.checkBottom())
      if (state.value === 'end') state.value = 'empty'
      else void reload()
    },
  }
}
