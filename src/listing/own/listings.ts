import { shallowRef } from 'vue'
import { usePagesWithRemoval } from '../../common/pages_with_removal'
import type { PagedListOptions } from '../../shell/paged_list'
import { type ApiResponse, listOf } from '../../shell/server'
import type { Listing } from '../../trade/listing/listing'
import type { Page, PagedResponse } from '../api'

type Changed = Pick<Listing, 'id'> & { [Name in 'code_goods' | 'stock' | 'state_goods']?: Listing[Name] }
/**
 * What has just been changed by a screen above the lists. Its answer can come when its user is back in one already, which
 * then takes it over.
 */
export const listingsJustChanged = shallowRef<Changed[]>([])

interface Asked<Row> extends Pick<PagedListOptions<Row>, 'atBottom'> {
  size?: number
  /** Whether a shown row is still in the server's list. */
  isListed?: (row: Row) => boolean
}

/** What a company has listed, page by page. */
export const useListings = <Row extends { id: number }>(
  ask: (page: Page) => Promise<ApiResponse<PagedResponse<Row>> | undefined>,
  { size = 10, ...options }: Asked<Row> = {},
) =>
  usePagesWithRemoval(
    size,
    async (page) => {
      const response = await ask({ page_no: page, page_size: size })
      if (response?.res !== 's') return response
      return { list: listOf(response.data?.list), last: page >= Number(response.data?.totalPage ?? 0) }
    },
    (arrived: Row[]) => arrived,
    options,
  )
