import { reactive, ref, watch } from 'vue'
import { usePagesWithRemoval } from '../../common/pages_with_removal'
import { useScreen } from '../../shell/navigation'
import { useRetry } from '../../shell/retry'
import { type ApiResponse, listOf } from '../../shell/server'
import { type Page, PAGE_SIZE } from '../api'

/**
 * A list of enquiries or quotations, made ready by `show` as they arrive. Where `isNew` knows what nobody has seen yet, that
 * joins the rest once a push message has told of it, and whoever reads keeps his place. It counts as seen from then on: so it
 * waits for somebody who looks.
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
  let news = false
  const isSeen = () => atBottom() && screen.state.shown && !document.hidden
  async function join(isNew: (sent: Sent) => boolean): Promise<void> {
    if (!rows.value.length) return reload()
    const sent = listOf((await retry(() => askPage(1, code)))?.data?.list)
    if (!isSeen()) return void (news = true) // he has gone on meanwhile
    const there = new Map(rows.value.map((row) => [row.id, row]))
    for (const row of show(sent.filter((one) => isNew(one) || !there.has(one.id)))) there.set(row.id, row)
    await screen.keepScrollPosition(
      () => (rows.value = [...new Set([...sent.map(({ id }) => there.get(id)!), ...there.values()])]),
    )
  }
  if (isNew) {
    const look = () => {
      if (!news || !isSeen()) return
      news = false
      void join(isNew)
    }
    screen.on('news', () => ((news = true), look()))
    screen.on('show', look)
    watch(atBottom, look) // he comes from the other half
  }
  return reactive({ rows, placeholder, removeRows: removeRows })
}

/** Of two lists the one that shows, and the text that filters each: one in the query belongs to the list that it names. */
export function useTwoEnquiryLists() {
  const { type, code } = useScreen('/moduleIC/pages/list/enquiry_list', '/moduleIC/pages/list/offer_list').query
  const half = ref<1 | 2>(code && type !== '1' ? 2 : 1)
  const list = (of: 1 | 2) => ({ code: half.value === of ? code : '', atBottom: () => half.value === of })
  return { half, first: list(1), second: list(2) }
}
