import { ref, shallowReactive, watch } from 'vue'
import { askReasons } from '../../auction/api'
import { usePages } from '../../shell/guards'
import { useScreen } from '../../shell/navigation'
import { reasonOf } from '../../shell/server'
import { askMessages, markRead } from '../api'
import { kindOf, type Notice } from './notice'

const FIRST = 10
const MORE = 5

/** The unread or the read messages, all at once. So many cards take their time: they are drawn a few at a time. */
export function useNotices(read: Notice['state_msg']) {
  const screen = useScreen()
  const shown = ref(FIRST)
  let stop = () => {}

  const { rows, state, face, reload } = usePages(ask, { atBottom: () => false })

  async function ask() {
    const answer = await askMessages(read)
    if (answer?.res !== 's') return answer
    const all = answer.data!
    for (const notice of all) if (notice.type_msg === 11) void settleRejection(notice)
    return { rows: all.filter(kindOf).map((notice) => shallowReactive(notice)), last: true }
  }

  /** An auction item was rejected, and this message has no card. Once that is put right, it counts as read. */
  async function settleRejection({ id, id_ref }: Notice): Promise<void> {
    const rejected = await askReasons(id_ref)
    const answer = rejected?.res === 's' && !rejected.data?.length ? await markRead(id) : rejected
    if (answer && answer.res !== 's') void screen.refuse(reasonOf(answer))
  }

  // Whenever they come: a list that got lost arrives later, by itself.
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
    face,
    shown,
    load: () => reload(true),
    /** The other list is looked at. */
    rest: () => stop(),
  }
}
