import { computed, type Ref, ref, shallowRef } from 'vue'
import { useLatestOnly } from './latest_only'
import { useScreen } from './navigation'
import { useRetryTimer } from './retry'
import { type ApiResponse, errorTextOf } from './server'

/** What stands below the rows of a list, or in their place; `placeholder.vue` draws it. */
export type ListState = 'loading' | 'empty' | 'failed' | 'more' | 'stuck' | 'end'

export interface PagedListOptions<Row> {
  /**
   * For lists that grow at their top: what has come in since moves others to the next page, and none of them may be there
   * twice.
   */
  idOf?: (row: Row) => unknown
  /** Whether the list ends where the screen does: not in a sheet, and of two lists only the one that shows. */
  atBottom?: () => boolean
}

/**
 * A list that comes page by page: the next one when the user arrives at the bottom. `ask` gives the rows of a page, and
 * whether it is the last one; or else the answer that brought none, so that `placeholder` tells why. A page that got lost is asked
 * for again by itself, and rows of an earlier load never join a later one.
 */
export function usePagedList<Row>(
  ask: (page: number) => Promise<{ rows: Row[]; last: boolean } | ApiResponse | undefined>,
  { idOf, atBottom = () => true }: PagedListOptions<Row> = {},
) {
  const screen = useScreen()
  const latest = useLatestOnly()
  const rows: Ref<Row[]> = shallowRef([])
  const state = ref<ListState>('loading')
  const error = ref('')
  let next = 1
  let asking = false
  let refused = false
  const { retryNow, scheduleRetry, cancelRetry, loadOrRefetch } = useRetryTimer(() => asking || load(next))
  screen.on('show', retryNow)

  async function load(page: number): Promise<void> {
    next = page
    asking = true
    // An answer that made no sense to the screen is none.
    const response = await latest(loadOrRefetch(() => ask(page).catch((error) => void console.error(error))))
    asking = false
    error.value = ''
    refused = !!response && !('rows' in response)
    if (!response || !('rows' in response)) {
      error.value = errorTextOf(response)
      if (response && rows.value.length) await screen.showLoadError(error.value)
      state.value = page === 1 && !rows.value.length ? 'failed' : 'stuck'
      if (response) cancelRetry()
      else scheduleRetry()
      return
    }
    cancelRetry()
    const before = page === 1 ? [] : rows.value
    const there = new Set(idOf && before.map(idOf))
    const fresh = idOf ? response.rows.filter((row) => !there.has(idOf(row))) : response.rows
    next = page + 1
    if (response.rows.length && !fresh.length && !response.last) return load(next)
    rows.value = [...before, ...fresh]
    state.value = !rows.value.length ? 'empty' : response.last ? 'end' : 'more'
    if (state.value === 'more' && response.rows.length) void screen.checkBottom()
  }

  /** The next page, unless it is on its way or there is none. */
  async function loadMore(): Promise<void> {
    if (asking || !['more', 'stuck', 'failed'].includes(state.value)) return
    state.value = rows.value.length ? 'more' : 'loading'
    await load(next)
  }
  // The banner that tells a refusal moves the bottom, as it comes and as it goes: that would ask again and again.
  screen.on('bottom', () => atBottom() && !refused && loadMore())

  return {
    rows,
    state,
    /** `placeholder.vue` with this stands below the rows, or in their place. */
    placeholder: computed(() => ({
      key: rows.value.length, // it doesn't move below new rows, but stands there anew
      state: state.value,
      error: error.value,
      onAgain: loadMore,
    })),
    loadMore,
    /** From the first page. `keep` leaves the rows on screen until the new ones are there. */
    async reload(keep = false): Promise<void> {
      if (!keep || !rows.value.length) {
        rows.value = []
        state.value = 'loading'
      }
      await load(1)
    },
  }
}
