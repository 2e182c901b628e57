import { ref } from 'vue'
import { useShrinking } from '../../common/shrinking'
import type { Listing } from '../../trade/listing/listing'
import type { PagesOptions } from '../../shell/guards'
import { handleResponseData, listOf, server } from '../../shell/server'

interface Asked extends Pick<PagesOptions<Listing>, 'atBottom'> {
  size: number
  /** What each request tells beside the page. */
  query: () => object
  belongs?: (listing: Listing) => boolean
}

/** The company's own listings, page by page. */
export function useListings(path: string, { size, query, ...options }: Asked) {
  /** Why there is no list. */
  const why = ref<string>()
  const pages = useShrinking(size, ask, (arrived: Listing[]) => arrived, options)

  async function ask(page: number) {
    const body = { ...query(), page_no: page, page_size: size }
    const answer = await server.post<{ list?: Listing[]; totalPage?: number }>(path, body)
    why.value = answer?.msg || answer?.message
    if (!answer || !handleResponseData(answer) || answer.res !== 's') return
    return { list: listOf(answer.data?.list), last: page >= Number(answer.data?.totalPage ?? 0) }
  }
  return { ...pages, why }
}
