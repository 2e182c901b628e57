import { shallowRef } from 'vue'
import { useShrinking } from '../../common/shrinking'
import type { PagesOptions } from '../../shell/guards'
import { type Answer, listOf } from '../../shell/server'
import type { Listing } from '../../trade/listing/listing'
import type { Page, Paged } from '../api'

type Changed = Pick<Listing, 'id'> & { [Name in 'code_goods' | 'stock' | 'state_goods']?: Listing[Name] }
/**
 * What has just been changed by a screen above the lists. Its answer can come when its user is back in one already, which
 * then takes it over.
 */
export const changed = shallowRef<Changed[]>([])

interface Asked<Row> extends Pick<PagesOptions<Row>, 'atBottom'> {
  size?: number
  /** Whether a shown row is still in the server's list. */
  belongs?: (row: Row) => boolean
}

/** What a company has listed, page by page. */
export const useListings = <Row extends { id: number }>(
  ask: (page: Page) => Promise<Answer<Paged<Row>> | undefined>,
  { size = 10, ...options }: Asked<Row> = {},
) =>
  useShrinking(
    size,
    async (page) => {
      const answer = await ask({ page_no: page, page_size: size })
      if (answer?.res !== 's') return answer
      return { list: listOf(answer.data?.list), last: page >= Number(answer.data?.totalPage ?? 0) }
    },
    (arrived: Row[]) => arrived,
    options,
  )
