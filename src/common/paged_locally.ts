import { type PagedListOptions, usePagedList } from '../shell/paged_list'
import { type ApiResponse, listOf } from '../shell/server'

/**
 * Like `usePagedList`, for lists that the server sends in one piece. `ask` loads the whole list. `show` turns a record into
 * a row. As `show` may send a request for each row, it is called only for the rows of the next page.
 */
export function usePagedLocally<Sent, Row>(
  ask: () => Promise<ApiResponse<Sent[] | null> | undefined>,
  show: (sent: NonNullable<Sent>) => Row,
  { size = 10, ...options }: Pick<PagedListOptions<Row>, 'atBottom'> & { size?: number } = {},
) {
  let all: NonNullable<Sent>[] = []
  const pages: ReturnType<typeof usePagedList<Row>> = usePagedList(async (page) => {
    const shownCount = pages.rows.value.length
    // A reload shows as many rows as before, so that the user keeps the place in the list.
    const [from, to] = page === 1 ? [0, Math.max(size, shownCount)] : [shownCount, shownCount + size]
    if (page === 1) {
      const response = await ask()
      if (response?.res !== 's') return response as ApiResponse | undefined
      all = listOf(response.data)
    }
    return { rows: all.slice(from, to).map(show), last: to >= all.length }
  }, options)
  return pages
}
