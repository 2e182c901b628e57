import { createPriceIndexOrder, createProspectingOrder } from '../../trade/payment/api'
import { askPriceIndexPlans, askProspectingPlans } from '../api'

/** A yearly plan. The app shows `money`, and WeChat charges `price`. Both are in 1/1,000 yuan. */
export interface Plan {
  id: number | string
  money: number
  price: number
  memo: string
}

/** The two kinds of plan. Each key is also the `SaleName` under which the plan is paid for. */
export const PLANS = {
  priceIndex: { per: '/年/人', ask: askPriceIndexPlans, order: createPriceIndexOrder },
  prospecting: { per: '/年', ask: askProspectingPlans, order: createProspectingOrder },
}
