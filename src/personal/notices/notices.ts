import { ref, shallowReactive } from 'vue'
import { usePages } from '../../shell/guards'
import { useScreen } from '../../shell/navigation'
import { listOf, server } from '../../shell/server'
import { askReasons } from '../../auction/api'
import { kindOf, type Notice } from './notice'

const FIRST = 10
const MORE = 5

/** The unread or the read messages, all at once. So many cards take their time: they are drawn a few at a time. */
export function useNotices(state: Notice['state_msg']) {
  const screen = useScreen()
  const shown = ref(FIRST)
  /** Why there is no list. */
  const why = ref<string>()
  let stop = () => {}

  const { rows, state: face, reload } = usePages(ask, { atBottom: () => false })

  async function ask(): Promise<{ rows: Notice[]; last: boolean } | undefined> {
    const answer = await server.get<Notice[] | null>('/biz/msg/by/state', { state })
    why.value = answer?.msg || answer?.message
    if (answer?.res === 'f' && rows.value.length) screen.banner(answer.msg) // otherwise the face says it
    if (answer?.res !== 's') return
    const all = listOf(answer.data)
    for (const notice of all) if (notice.type_msg === 11) void settleRejection(notice)
    return { rows: all.filter(kindOf).map((notice) => shallowReactive(notice)), last: true }
  }

  /** An auction item was rejected, and this message has no card. Once that is put right, it counts as read. */
  async function settleRejection({ id, id_ref }: Notice): Promise<void> {
    const rejected = await askReasons(id_ref)
    if (rejected?.res === 's' && !rejected.data?.length) await server.post(`/biz/msg/read/${id}`)
  }

  return {
    rows,
    face,
    why,
    shown,
    async load(): Promise<void> {
      stop()
      await reload(true)
      shown.value = FIRST
      stop = screen.every(400, () => {
        if (shown.value >= rows.value.length) stop()
        else shown.value += MORE
      })
    },
    /** The other list is looked at. */
    rest: () => stop(),
  }
}
