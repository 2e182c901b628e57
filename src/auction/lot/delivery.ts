import { cityData } from '../../common/region/region'

interface DeliveryMethod {
  type_delivery: number
  name: string
  /** Explanation of the delivery method for buyers. */
  means: string
  /** Codes of the regions where this delivery method is possible. Undefined if it is possible everywhere. */
  regions?: string[]
}

const MAINLAND = cityData.map(({ value }) => value).filter((value) => value < '710000')

/** Delivery methods for lots, in the order of the menu from which the seller chooses. */
export const DELIVERY_METHODS: DeliveryMethod[] = [
  { type_delivery: 1, name: '大陆自行提货', means: '买家到卖家在大陆的仓库自行提货', regions: MAINLAND },
  { type_delivery: 8, name: '大陆送货上门', means: '卖家将商品送到买家在大陆的收货地址', regions: MAINLAND },
  { type_delivery: 2, name: '保税区自行退港', means: '商品在保税区内，由买家自行办理退港手续', regions: MAINLAND },
  { type_delivery: 3, name: '香港仓自行提货', means: '买家到卖家的香港仓库自行提货', regions: ['810000'] },
  { type_delivery: 4, name: '香港送货上门', means: '卖家将商品送到买家在香港的收货地址', regions: ['810000'] },
  { type_delivery: 5, name: '台湾自行提货', means: '买家到卖家在台湾的仓库自行提货', regions: ['710000'] },
  { type_delivery: 6, name: '海外自行提货', means: '买家到卖家的海外仓库自行提货', regions: ['999999'] },
  { type_delivery: 7, name: '自行协商', means: '竞买成功后，由买卖双方协商交货方式' },
]

export const deliveryMethodOf = (type_delivery: number | string | undefined): DeliveryMethod | undefined =>
  DELIVERY_METHODS.find((method) => method.type_delivery === Number(type_delivery))

/** Returns the regions among which a seller can choose after he has chosen a delivery method. */
export function deliveryRegionsOf(type_delivery: number | string): typeof cityData {
  const regions = deliveryMethodOf(type_delivery)?.regions
  return regions ? cityData.filter(({ value }) => regions.includes(value)) : cityData
}
