import type { ApiResponse } from '../../shell/server'
import { askDeliveryTimes, askPriceTiers } from '../../trade/listing/api'
import type { DeliveryTime, PriceTier } from '../../trade/listing/listing'

/** Days of delivery to the mainland (1) and to Hong Kong (2); 0: not delivered there. */
export type DeliveryDays = Record<DeliveryTime['type_delivery'], number>

/** When a listing is delivered, and what it costs. */
export interface Terms {
  days: DeliveryDays
  tiers: PriceTier[]
  /** The seller has deleted the last tier himself. A table that a change of delivery has emptied says nothing. */
  cleared: boolean
}

const NEW_LISTING: DeliveryDays = { 1: 7, 2: 0 }

/** As they are stored, and as the screen begins with them. */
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
