import { reactive, ref, watch } from 'vue'
import { usePagesWithRemoval } from '../../common/pages_with_removal'
import { useScreen } from '../../shell/navigation'
import { useRetry } from '../../shell/retry'
import { type ApiResponse, listOf } from '../../shell/server'
import { type Page, PAGE_SIZE } from '../api'

/**
 * Loads a list of enquiries or quotations page by page. `show` converts the loaded records into rows, and may mark them
 * as read on the server.
 *
 * If `isNew` is passed, a push message makes the list load its first page again. New records, and those for which
 * `isNew` returns true, then appear on top. The list does this only while the user sees it, because `show` may mark
 * them as read.
 */
export function useEnquiryList<Sent extends { id: number }, Row extends { id: number }>(
  askPage: (page: number, code: string) => Promise<ApiResponse<Page<Sent>> | undefined>,
  { code, atBottom }: { code: string; atBottom: () => boolean },
  show: (arrived: Sent[]) => Row[],
  isNew?: (sent: Sent) => boolean,
) {
  async function ask(page: number) {
    const response = await askPage(page, code)
    if (response?.res !== 's') return response
    return { list: listOf(response.data?.list), last: page >= Number(response.data?.totalPage ?? 0) }
  }
  const { rows, placeholder, reload, removeRows } = usePagesWithRemoval(PAGE_SIZE, ask, show, { atBottom })
  void reload()

  const screen = useScreen()
  const retry = useRetry()
  let hasNews = false
  const isVisible = () => atBottom() && screen.state.shown && !document.hidden
  async function addNewRows(isNew: (sent: Sent) => boolean): Promise<void> {
    if (!rows.value.length) return reload()
    const sent = listOf((await retry(() => askPage(1, code)))?.data?.list)
    if (!isVisible()) return void (hasNews = true) // the user has left the list during the request
    const rowsById = new Map(rows.value.map((row) => [row.id, row]))
    for (const row of show(sent.filter((one) => isNew(one) || !rowsById.has(one.id)))) rowsById.set(row.id, row)
    await screen.keepScrollPosition(
      () => (rows.value = [...new Set([...sent.map(({ id }) => rowsById.get(id)!), ...rowsById.values()])]),
    )
  }
  if (isNew) {
    const addIfVisible = () => {
      if (!hasNews || !isVisible()) return
      hasNews = false
      void addNewRows(isNew)
    }
    screen.on('news', () => ((hasNews = true), addIfVisible()))
    screen.on('show', addIfVisible)
    watch(atBottom, addIfVisible) // the user has switched to this tab
  }
  return reactive({ rows, placeholder, removeRows: removeRows })
}

/**
 * Returns the state of a screen with two tabs, each with a list. `half`: number of the selected tab. `first`, `second`:
 * options for the `useEnquiryList` of each tab. If the query has a part number (`code`), the screen opens the tab with
 * the number `type`, and filters only the list on that tab.
 */
export function useTwoEnquiryLists() {
  const { type, code } = useScreen('/moduleIC/pages/list/enquiry_list', '/moduleIC/pages/list/offer_list').query
  const half = ref<1 | 2>(code && type !== '1' ? 2 : 1)
  const list = (of: 1 | 2) => ({ code: half.value === of ? code : '', atBottom: () => half.value === of })
  return { half, first: list(1), second: list(2) }
}
