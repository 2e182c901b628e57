import { shallowReactive } from 'vue'
import { usePagedLocally } from '../../common/paged_locally'
import { type PagedListOptions, usePagedList } from '../../shell/paged_list'
import { useRetry } from '../../shell/retry'
import { listOf } from '../../shell/server'
import { askListing } from '../../trade/listing/api'
import { type Listing, type PriceTier } from '../../trade/listing/listing'
import { askFollowedStores, askStoreOf, NO_SESSION } from '../../trade/store/api'
import { askFollowedListings } from '../api'

const SIZE = 10

/** A listing that the user follows. `state` "gone": the listing no longer exists. "lost": loading it failed. */
export interface FollowedListing {
  id_goods: number
  state: 'loading' | 'known' | 'gone' | 'lost'
  info?: Listing & { prices?: PriceTier[] }
}
export interface FollowedStore {
  id_company: number
  name?: string
}

/** Loads the followed listings page by page. The server sends only their ids, so each listing is loaded separately. */
export function useFollowedListings(options: PagedListOptions<FollowedListing>) {
  const retry = useRetry()
  return usePagedList<FollowedListing>(async (page) => {
    const response = await askFollowedListings(page, SIZE)
    if (response?.res !== 's') return response
    const rows = listOf(response.data?.list).map(({ id_goods }) => {
      const row = shallowReactive<FollowedListing>({ id_goods, state: 'loading' })
      void retry(() => askListing(id_goods, NO_SESSION)).then((found) => {
        row.info = found?.data
        row.state = !found ? 'lost' : found.data ? 'known' : 'gone'
      })
      return row
    })
    return { rows, last: page >= Number(response.data?.totalPage ?? 0) }
  }, options)
}

/**
 * Loads the ids of all followed stores with one request, but shows the stores in pages of ten. The names of the stores
 * are loaded separately for each page.
 */
export function useFollowedStores(options: PagedListOptions<FollowedStore>) {
  const retry = useRetry()
  return usePagedLocally(
    askFollowedStores,
    ({ id_ic_shop }) => {
      const row = shallowReactive<FollowedStore>({ id_company: id_ic_shop })
      void retry(() => askStoreOf(id_ic_shop, NO_SESSION)).then((found) => {
        row.name = found ? (found.data?.name ?? '店铺已关闭') : '-'
      })
      return row
    },
    options,
  )
}
