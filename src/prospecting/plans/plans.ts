import { server } from '../../shell/server'
import { orderPriceIndex, orderProspecting } from '../../trade/payment/api'

/** A yearly plan. Amounts are in 1/1,000 yuan: what is shown, and what WeChat is asked for. */
export interface Plan {
  id: number | string
  money: number
  price: number
  memo: string
}

/** A plan made to measure, as it was asked for. State 1: the customer service is at it. */
export interface CustomPlan {
  state: number
}

/** The two kinds of plan, by the name of their payment. */
export const PLANS = {
  priceIndex: {
    per: '/年/人',
    ask: () => server.get<Plan[]>('/icpq/order/metas'),
    order: orderPriceIndex,
  },
  prospecting: {
    per: '/年',
    ask: () => server.get<Plan[]>('/epcorder/prices'),
    order: orderProspecting,
  },
}

/** Whether prospecting is open to who is signed in. */
export const askIdentity = () => server.get('/epcorder/identity')
