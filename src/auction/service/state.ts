import {
  isBilled,
  isChanged,
  isFinished,
  isOrdered,
  isPaid,
  isRefunded,
  isUnderWay,
  isVoid,
  type ServiceOrder,
} from './order'

/** Tags on a service order in the list. An order gets every tag whose condition (`holds`) is true. */
const STATES: { text: string; look: string; holds: (order: ServiceOrder) => boolean }[] = [
  { text: '已失效', look: '', holds: isVoid },
  { text: '待确认', look: 'warn', holds: (order) => isOrdered(order) && isPaid(order) },
  { text: '服务中', look: 'accent', holds: (order) => isUnderWay(order) && isPaid(order) },
  { text: '完结', look: 'good', holds: (order) => isFinished(order) && isPaid(order) },
  { text: '已转代看货', look: '', holds: (order) => isChanged(order) && isPaid(order) },
  { text: '陪转代', look: 'warn', holds: (order) => String(order.id_order_chg) !== '0' && isBilled(order) },
  { text: '已退款', look: '', holds: isRefunded },
]

export const statesOf = (order: ServiceOrder) => STATES.filter(({ holds }) => holds(order))

/** Returns the text for the payment state of a service, as shown on its receipt. */
export const paidText = ({ pay_flag }: Pick<ServiceOrder, 'pay_flag'>): string =>
  ['等待付款！', '等待付款！', '已支付成功！', '已退款！'][Number(pay_flag)] ?? ''
