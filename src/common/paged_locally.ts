import { type PagedListOptions, usePagedList } from '../shell/paged_list'
import { type ApiResponse, listOf } from '../shell/server'

/** `usePagedList` for a list that arrives in one piece, and whose rows each ask for a good deal once they are shown. */
export function usePagedLocally<Sent, Row>(
  ask: () => Promise<ApiResponse<Sent[] | null> | undefined>,
  show: (sent: NonNullable<Sent>) => Row,
  { size = 10, ...options }: Pick<PagedListOptions<Row>, 'atBottom'> & { size?: number } = {},
) {
  let all: NonNullable<Sent>[] = []
  const pages: ReturnType<typeof usePagedList<Row>> = usePagedList(async (page) => {
    const there = pages.rows.value.length
    // Read again, it shows as much as before: nobody loses his place.
    const [from, to] = page === 1 ? [0, Math.max(size, there)] : [there, there + size]
    if (page === 1) {
      const response = await ask()
      if (response?.res !== 's') return response as ApiResponse | undefined
      all = listOf(response.data)
    }
    return { rows: all.slice(from, to).map(show), last: to >= all.length }
  }, options)
  return pages
}
