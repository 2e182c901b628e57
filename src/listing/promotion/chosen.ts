import { visitStorage } from '../../common/screen_storage'
import type { Listing } from '../../trade/listing/listing'
import type { TopListEntry } from '../places/top_list'

// Listings that the user has selected in a list, passed to the screen on which he pays for their promotion.

export const listingsToRefresh = visitStorage<{
  data: Pick<Listing, 'id' | 'code_goods' | 'brand_goods' | 'package_goods'>[]
}>('refresh_linshi_data')

export const listingsForTopList = visitStorage<{ data: TopListEntry[] }>('istop_linshi_data')
