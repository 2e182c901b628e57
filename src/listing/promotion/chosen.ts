import { visitStorage } from '../../common/screen_storage'
import type { Listing } from '../../trade/listing/listing'
import type { TopListEntry } from '../places/top_list'

// Storage that passes selected listings to the screen on which the user pays for their promotion.

export const listingsToRefresh = visitStorage<{
  data: Pick<Listing, 'id' | 'code_goods' | 'brand_goods' | 'package_goods'>[]
}>('refresh_linshi_data')

export const listingsForTopList = visitStorage<{ data: TopListEntry[] }>('istop_linshi_data')
