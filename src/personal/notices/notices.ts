import { ref, shallowReactive, watch } from 'vue'
import { askRejectionReasons } from '../../auction/api'
import { useScreen } from '../../shell/navigation'
import { usePagedList } from '../../shell/paged_list'
import { errorTextOf } from '../../shell/server'
import { askNotices, markRead } from '../api'
import { type Notice, noticeKind } from './notice'

const FIRST = 10
const MORE = 5

/** Loads all unread or all read notices. To show the first ones quickly, the cards are added a few at a time. */
export function useNotices(read: Notice['state_msg']) {
  const screen = useScreen()
  const shown = ref(FIRST)
  let stop = () => {}

  const { rows, state, placeholder, reload } = usePagedList(ask, { atBottom: () => false })

  async function ask() {
    const response = await askNotices(read)
    if (response?.res !== 's') return response
    const all = response.data!
    for (const notice of all) if (notice.type_msg === 11) void settleRejection(notice)
    return { rows: all.filter(noticeKind).map((notice) => shallowReactive(notice)), last: true }
  }

  /**
   * Marks a notice about a rejected lot as read once the lot has no more reasons for rejection. The user can't do this,
   * because the app hides these notices.
   */
  async function settleRejection({ id, id_ref }: Notice): Promise<void> {
    const rejected = await askRejectionReasons(id_ref)
    const response = rejected?.res === 's' && !rejected.data?.length ? await markRead(id) : rejected
    if (response && response.res !== 's') void screen.showLoadError(errorTextOf(response))
  }

  // Starts to add cards whenever `rows` has changed, be it by `reload` or by an automatic retry after a lost response.
  watch(rows, () => {
    stop()
    shown.value = FIRST
    stop = screen.every(400, () => {
      if (shown.value >= rows.value.length) stop()
      else shown.value += MORE
    })
  })

  return {
    rows,
    state,
    placeholder,
    shown,
    load: () => reload(true),
    /** Stops adding cards. Called when the user switches to the other list (read or unread notices). */
    stopDrawing: () => stop(),
  }
}
