import { createPriceIndexOrder, createProspectingOrder } from '../../trade/payment/api'
import { askPriceIndexPlans, askProspectingPlans } from '../api'

/** A yearly plan. Amounts are in 1/1,000 yuan: what is shown, and what WeChat is asked for. */
export interface Plan {
  id: number | string
  money: number
  price: number
  memo: string
}

/** The two kinds of plan, by the name of their payment. */
export const PLANS = {
  priceIndex: { per: '/年/人', ask: askPriceIndexPlans, order: createPriceIndexOrder },
  prospecting: { per: '/年', ask: askProspectingPlans, order: createProspectingOrder },
}
