import { computed, type Ref, ref, shallowRef } from 'vue'
import { useLatestOnly } from './latest_only'
import { useScreen } from './navigation'
import { useRetryTimer } from './retry'
import { type ApiResponse, errorTextOf } from './server'

/**
 * State of a list, which `placeholder.vue` shows below the rows or instead of them. `more`: there are further pages.
 * `stuck`: loading the next page failed.
 */
export type ListState = 'loading' | 'empty' | 'failed' | 'more' | 'stuck' | 'end'

export interface PagedListOptions<Row> {
  /**
   * Returns the id of a row, so that no row appears twice. Needed if the server adds new rows at the top of the list:
   * they push rows that are already shown onto the next page.
   */
  idOf?: (row: Row) => unknown
  /**
   * Returns whether to load more rows when the user scrolls to the end of the screen. Should be false while the list is
   * hidden or in a sheet.
   */
  atBottom?: () => boolean
}

/**
 * Loads a list page by page, and the next page whenever the user scrolls to the bottom. `ask` returns the rows of a
 * page and whether it is the last page. If the server has refused the request, `ask` returns its response, and
 * `placeholder` shows the reason. After a lost response, the page is requested again automatically. `reload` discards
 * pages that are still being loaded.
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
  let nextPage = 1
  let isLoading = false
  let isRefused = false
  const { retryNow, scheduleRetry, cancelRetry, loadOrRefetch } = useRetryTimer(() => isLoading || load(nextPage))
  screen.on('show', retryNow)

  async function load(page: number): Promise<void> {
    nextPage = page
    isLoading = true
    // If `ask` throws at a malformed response, the response counts as lost.
    const response = await latest(loadOrRefetch(() => ask(page).catch((error) => void console.error(error))))
    isLoading = false
    error.value = ''
    isRefused = !!response && !('rows' in response)
    if (!response || !('rows' in response)) {
      error.value = errorTextOf(response)
      if (response && rows.value.length) await screen.showLoadError(error.value)
      state.value = page === 1 && !rows.value.length ? 'failed' : 'stuck'
      if (response) cancelRetry()
      else scheduleRetry()
      return
    }
    cancelRetry()
    const oldRows = page === 1 ? [] : rows.value
    const knownIds = new Set(idOf && oldRows.map(idOf))
    const newRows = idOf ? response.rows.filter((row) => !knownIds.has(idOf(row))) : response.rows
    nextPage = page + 1
    if (response.rows.length && !newRows.length && !response.last) return load(nextPage)
    rows.value = [...oldRows, ...newRows]
    state.value = !rows.value.length ? 'empty' : response.last ? 'end' : 'more'
    if (state.value === 'more' && response.rows.length) void screen.checkBottom()
  }

  async function loadMore(): Promise<void> {
    if (isLoading || !['more', 'stuck', 'failed'].includes(state.value)) return
    state.value = rows.value.length ? 'more' : 'loading'
    await load(nextPage)
  }
  // After a refusal, only a tap on "retry" requests the page again. The banner with the refusal changes the page's
  // height, which emits `bottom` again, so the requests would never end.
  screen.on('bottom', () => atBottom() && !isRefused && loadMore())

  return {
    rows,
    state,
    /** Props of `placeholder.vue`, which the screen shows below the rows or instead of them. */
    placeholder: computed(() => ({
      key: rows.value.length, // makes Vue create a new element below new rows, instead of moving the old one
      state: state.value,
      error: error.value,
      onAgain: loadMore,
    })),
    loadMore,
    /** Loads the list again from the first page. `keep`: shows the old rows until the new ones have arrived. */
    async reload(keep = false): Promise<void> {
      if (!keep || !rows.value.length) {
        rows.value = []
        state.value = 'loading'
      }
      await load(1)
    },
  }
}
