import { type Ref, ref, watch } from 'vue'
import { useShrinking } from '../../common/shrinking'
import type { Listing } from '../../mall/offers/listing'
import { handleResponseData, listOf, server } from '../../shell/server'

/** How far from its end a list loads more, in pixels. */
const NEAR = 100

interface Asked {
  size: number
  /** What each request tells beside the page. */
  query: () => object
  belongs?: (listing: Listing) => boolean
}

/** The company's own listings, page by page. While the page of the screen around `list` isn't filled, more is loaded. */
export function useListings(list: Readonly<Ref<HTMLElement | null>>, path: string, { size, query, belongs }: Asked) {
  /** Why there is no list. */
  const why = ref<string>()
  const pages = useShrinking(size, ask, (arrived: Listing[]) => arrived, belongs)

  async function ask(page: number) {
    const body = { ...query(), page_no: page, page_size: size }
    const answer = await server.post<{ list?: Listing[]; totalPage?: number }>(path, body)
    why.value = answer?.msg || answer?.message
    if (!answer || !handleResponseData(answer) || answer.res !== 's') return
    return { list: listOf(answer.data?.list), last: page >= Number(answer.data?.totalPage ?? 0) }
  }

  // Few rows don't scroll, and so never arrive at their end. How high they are is known once they have been drawn.
  watch(pages.rows, () => requestAnimationFrame(() => setTimeout(fill)))
  function fill(): void {
    const page = list.value?.closest('.page')
    if (page && page.scrollTop + page.clientHeight > page.scrollHeight - NEAR) void pages.more()
  }
  return { ...pages, why }
}
