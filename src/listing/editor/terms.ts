import type { Answer } from '../../shell/server'
import { askDelivery, askPrices } from '../../trade/listing/api'
import type { Delivery, PriceTier } from '../../trade/listing/listing'

/** Days of delivery to the mainland (1) and to Hong Kong (2); 0: not delivered there. */
export type Days = Record<Delivery['type_delivery'], number>

/** When a listing is delivered, and what it costs. */
export interface Terms {
  days: Days
  tiers: PriceTier[]
  /** The seller has deleted the last tier himself. A table that a change of delivery has emptied says nothing. */
  cleared: boolean
}

const NEW_LISTING: Days = { 1: 7, 2: 0 }

/** As they are stored, and as the screen begins with them. */
export async function askTerms(id: string): Promise<Answer<{ stored: Days; terms: Terms }> | undefined> {
  const [delivery, prices] = await Promise.all([askDelivery(id), askPrices(id)])
  if (delivery?.res !== 's') return delivery && { ...delivery, data: undefined }
  if (prices?.res !== 's') return prices && { ...prices, data: undefined }
  const entries = delivery.data ?? []
  const stored: Days = { 1: 0, 2: 0 }
  for (const { type_delivery, day_delivery } of entries) stored[type_delivery] = Number(day_delivery) || 0
  const days = entries.length ? stored : NEW_LISTING
  const tiers = (prices.data ?? []).map(({ quantity, price_cn, price_hk }) => ({
    quantity: Number(quantity),
    price_cn: Math.max(0, Number(price_cn)),
    price_hk: Math.max(0, Number(price_hk)),
  }))
  return { res: 's', data: { stored, terms: { days: { ...days }, tiers, cleared: false } } }
}

export const deliveriesOf = (days: Days, id_goods: number): Delivery[] =>
  ([1, 2] as const)
    .filter((place) => days[place] > 0)
    .map((type_delivery) => ({ day_delivery: days[type_delivery], id_goods, type_delivery }))
