import { forVisit } from '../../common/hand_over'
import type { Listing } from '../../trade/listing/listing'
import type { Entry } from '../places/entry'

// What was chosen in a list, for the screen that pays for it.

export const toRefresh = forVisit<{
  data: Pick<Listing, 'id' | 'code_goods' | 'brand_goods' | 'package_goods'>[]
}>('refresh_linshi_data')

export const toPlace = forVisit<{ data: Entry[] }>('istop_linshi_data')
