import { type PagesOptions, usePages } from '../shell/guards'
import { type Answer, listOf } from '../shell/server'

/** `usePages` for a list that arrives in one piece, and whose rows each ask for a good deal once they are shown. */
export function useUnfolding<Sent, Row>(
  ask: () => Promise<Answer<Sent[] | null> | undefined>,
  show: (sent: NonNullable<Sent>) => Row,
  { size = 10, ...options }: Pick<PagesOptions<Row>, 'atBottom'> & { size?: number } = {},
) {
  let all: NonNullable<Sent>[] = []
  const pages: ReturnType<typeof usePages<Row>> = usePages(async (page) => {
    const there = pages.rows.value.length
    // Read again, it shows as much as before: nobody loses his place.
    const [from, to] = page === 1 ? [0, Math.max(size, there)] : [there, there + size]
    if (page === 1) {
      const answer = await ask()
      if (answer?.res !== 's') return answer as Answer | undefined
      all = listOf(answer.data)
    }
    return { rows: all.slice(from, to).map(show), last: to >= all.length }
  }, options)
  return pages
}
