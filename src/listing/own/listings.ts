import { shallowRef } from 'vue'
import { usePagesWithRemoval } from '../../common/pages_with_removal'
import type { PagedListOptions } from '../../shell/paged_list'
import { type ApiResponse, listOf } from '../../shell/server'
import type { Listing } from '../../trade/listing/listing'
import type { Page, PagedResponse } from '../api'

type Changed = Pick<Listing, 'id'> & { [Name in 'code_goods' | 'stock' | 'state_goods']?: Listing[Name] }
/**
 * Listings that another screen has just changed. Screens with a list watch this and update their rows, because the
 * response to a change may arrive when the user is already back on the list.
 */
export const listingsJustChanged = shallowRef<Changed[]>([])

interface Options<Row> extends Pick<PagedListOptions<Row>, 'atBottom'> {
  size?: number
  /**
   * Returns whether a shown row is still in the server's list. For lists that keep showing rows whose changed state no
   * longer fits the filter: such rows mustn't count when the next page number is computed.
   */
  isListed?: (row: Row) => boolean
}

/** Loads the company's own listings page by page. `ask` requests one page. */
export const useListings = <Row extends { id: number }>(
  ask: (page: Page) => Promise<ApiResponse<PagedResponse<Row>> | undefined>,
  { size = 10, ...options }: Options<Row> = {},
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
