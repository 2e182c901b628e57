import type { ServiceOrder } from './order'

/** What the list says of a service: everything that holds. */
const STATES: { text: string; look: string; holds: (order: Numbers) => boolean }[] = [
  { text: '已失效', look: '', holds: ({ state }) => state === -1 },
  { text: '待确认', look: 'warn', holds: ({ state, pay }) => state === 1 && pay === 2 },
  { text: '服务中', look: 'accent', holds: ({ state, pay }) => state === 2 && pay === 2 },
  { text: '完结', look: 'good', holds: ({ state, pay }) => state === 3 && pay === 2 },
  { text: '已转代看货', look: '', holds: ({ state, pay }) => state === 4 && pay === 2 },
  { text: '陪转代', look: 'warn', holds: ({ pay, from }) => from !== '0' && pay === 1 },
  { text: '已退款', look: '', holds: ({ pay }) => pay === 3 },
]
interface Numbers {
  state: number
  pay: number
  from: string
}

export function statesOf({ state_order, pay_flag, id_order_chg }: ServiceOrder) {
  const numbers = { state: Number(state_order), pay: Number(pay_flag), from: String(id_order_chg) }
  return STATES.filter(({ holds }) => holds(numbers))
}

/** Whether it has been paid, on its receipt. */
export const paidText = ({ pay_flag }: Pick<ServiceOrder, 'pay_flag'>): string =>
  ['等待付款！', '等待付款！', '已支付成功！', '已退款！'][Number(pay_flag)] ?? ''
