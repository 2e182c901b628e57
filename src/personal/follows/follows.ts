import { shallowReactive } from 'vue'
import { useUnfolding } from '../../common/unfolding'
import { type PagesOptions, usePages } from '../../shell/guards'
import { useLookUp } from '../../shell/load'
import { listOf } from '../../shell/server'
import { askListing } from '../../trade/listing/api'
import { type Listing, type PriceTier } from '../../trade/listing/listing'
import { askFollowed, askStoreOf, PUBLIC } from '../../trade/store/api'
import { askFollowedListings } from '../api'

const SIZE = 10

/** What the user follows can have gone since. */
export interface FollowedListing {
  id_goods: number
  state: 'loading' | 'known' | 'gone' | 'lost'
  info?: Listing & { prices?: PriceTier[] }
}
export interface FollowedStore {
  id_company: number
  name?: string
}

/** Goods come page by page, each with its number alone: their records follow. */
export function useFollowedListings(options: PagesOptions<FollowedListing>) {
  const lookUp = useLookUp()
  return usePages<FollowedListing>(async (page) => {
    const answer = await askFollowedListings(page, SIZE)
    if (answer?.res !== 's') return answer
    const rows = listOf(answer.data?.list).map(({ id_goods }) => {
      const row = shallowReactive<FollowedListing>({ id_goods, state: 'loading' })
      void lookUp(() => askListing(id_goods, PUBLIC)).then((found) => {
        row.info = found?.data
        row.state = !found ? 'lost' : found.data ? 'known' : 'gone'
      })
      return row
    })
    return { rows, last: page >= Number(answer.data?.totalPage ?? 0) }
  }, options)
}

/** Stores come all at once, and are shown ten by ten. */
export function useFollowedStores(options: PagesOptions<FollowedStore>) {
  const lookUp = useLookUp()
  return useUnfolding(
    askFollowed,
    ({ id_ic_shop }) => {
      const row = shallowReactive<FollowedStore>({ id_company: id_ic_shop })
      void lookUp(() => askStoreOf(id_ic_shop, PUBLIC)).then((found) => {
        row.name = found ? (found.data?.name ?? '店铺已关闭') : '-'
      })
      return row
    },
    options,
  )
}
