import type { ApiResponse } from '../../shell/server'
import { askDeliveryTimes, askPriceTiers } from '../../trade/listing/api'
import type { DeliveryTime, PriceTier } from '../../trade/listing/listing'

/** Delivery times in days, keyed by place: 1 mainland, 2 Hong Kong. 0 days means no delivery to that place. */
export type DeliveryDays = Record<DeliveryTime['type_delivery'], number>

/** Delivery times and price tiers of a listing, which are loaded and saved separately from its other data. */
export interface Terms {
  days: DeliveryDays
  tiers: PriceTier[]
  /**
   * True if the seller has deleted the last price tier: then the empty `tiers` is saved. False if `tiers` is empty only
   * because he has changed the delivery times: then the server keeps the old prices.
   */
  cleared: boolean
}

const NEW_LISTING: DeliveryDays = { 1: 7, 2: 0 }

/**
 * Loads a listing's delivery times and price tiers. `terms`: initial values for the editor, with default delivery times
 * if the server has none. `stored`: the delivery times on the server, without defaults.
 */
export async function askTerms(id: string): Promise<ApiResponse<{ stored: DeliveryDays; terms: Terms }> | undefined> {
  const [delivery, prices] = await Promise.all([askDeliveryTimes(id), askPriceTiers(id)])
  if (delivery?.res !== 's') return delivery && { ...delivery, data: undefined }
  if (prices?.res !== 's') return prices && { ...prices, data: undefined }
  const entries = delivery.data ?? []
  const stored: DeliveryDays = { 1: 0, 2: 0 }
  for (const { type_delivery, day_delivery } of entries) stored[type_delivery] = Number(day_delivery) || 0
  const days = entries.length ? stored : NEW_LISTING
  const tiers = (prices.data ?? []).map(({ quantity, price_cn, price_hk }) => ({
    quantity: Number(quantity),
    price_cn: Math.max(0, Number(price_cn)),
    price_hk: Math.max(0, Number(price_hk)),
  }))
  return { res: 's', data: { stored, terms: { days: { ...days }, tiers, cleared: false } } }
}

export const deliveriesOf = (days: DeliveryDays, id_goods: number): DeliveryTime[] =>
  ([1, 2] as const)
    .filter((place) => days[place] > 0)
    .map((type_delivery) => ({ day_delivery: days[type_delivery], id_goods, type_delivery }))
