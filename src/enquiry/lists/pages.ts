import { ref } from 'vue'
import { useShrinking } from '../../common/shrinking'
import { useScreen } from '../../shell/navigation'
import { listOf, server } from '../../shell/server'

const SIZE = 10

/**
 * A page of a list, of what holds `code`. The servers want that text in the classic escape, which `server.get` would
 * encode once more.
 */
export const askPage = <Sent>(path: string, page: number, code: string) =>
  server.get<{ list?: Sent[]; totalPage?: number }>(
    `${path}?page=${page}&size=${SIZE}${code && `&code=${escape(code)}`}`,
  )

/** A list of enquiries or quotations, made ready by `show` as they arrive. */
export function useList<Sent extends { id: number }, Row extends { id: number }>(
  path: string,
  { code, atBottom }: { code: string; atBottom: () => boolean },
  show: (arrived: Sent[]) => Row[],
) {
  /** Why there is no list. */
  const why = ref<string>()

  async function ask(page: number): Promise<{ list: Sent[]; last: boolean } | undefined> {
    const answer = await askPage<Sent>(path, page, code)
    why.value = answer?.msg
    if (answer?.res !== 's') return
    return { list: listOf(answer.data?.list), last: page >= Number(answer.data?.totalPage ?? 0) }
  }

  const { rows, state, reload, more, take } = useShrinking(SIZE, ask, show, { atBottom })
  void reload()
  return { rows, state, why, more, take }
}

/** Of two lists the one that shows, and the text that filters each: one in the query belongs to the list that it names. */
export function useHalves() {
  const { type, code } = useScreen('/moduleIC/pages/list/enquiry_list', '/moduleIC/pages/list/offer_list').query
  const half = ref<1 | 2>(code && type !== '1' ? 2 : 1)
  const list = (of: 1 | 2) => ({ code: half.value === of ? code : '', atBottom: () => half.value === of })
  return { half, first: list(1), second: list(2) }
}
