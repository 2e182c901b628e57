import { ACCOMPANIED_VIEWING, PICK_UP, VIEWING } from './kinds'
import { isCurrent, isPaid, type ServiceOrder } from './order'

/** Everything that decides whether a user can order a service for a lot, such as a viewing. */
export interface ChoiceContext {
  /**
   * How many minutes before the auction the sale of a service ends. `p2`: accompanied viewings, `p3`: viewings without
   * the buyer.
   */
  time: { p2: number; p3: number }
  /** Milliseconds until bidding starts and ends; `undefined` until the lot is loaded. */
  starts?: number
  ends?: number
  /** The user has won the lot. */
  is_get: boolean
  /** The user already has a service order for this lot. */
  ordered: boolean
  /** Kind and payment state of the service order that the user already has, once they are loaded. */
  pay_data?: Pick<ServiceOrder, 'pay_flag' | 'id_serv'>
}

/**
 * Result of the check whether a user can order a service; `undefined` if nothing prevents it. `no`: why he can't.
 * `ask`: a question about the service order that he already has for the lot. If `change` is set and he agrees, that
 * order is changed to the chosen kind of service.
 */
export type ChoiceResult = { no: string } | { ask: string; change?: true } | undefined

export function checkServiceChoice(kind: number, situation: ChoiceContext): ChoiceResult {
  const { time, starts, ends, is_get, ordered, pay_data } = situation
  if (kind === PICK_UP) {
    if (ends === undefined || ends >= 0) return { no: '必须在商品竞买结束后才能购买该服务' }
    if (!is_get) return { no: '您未竞买成功，不能购买服务' }
  } else {
    const before = kind === VIEWING ? time.p3 : time.p2
    if (starts === undefined || starts <= before * 60_000)
      return { no: `商品竞买前${min_to_day(before)}不能购买该服务` }
  }
  return ordered && pay_data ? QUESTIONS[kind]?.[`${isPaid(pay_data)} ${pay_data.id_serv}`] : undefined
}

/**
 * Questions about the service order that the user already has. Outer key: the chosen kind of service. Inner key:
 * whether the existing order is paid, and its kind, such as "true 3".
 */
const QUESTIONS: Record<number, Record<string, ChoiceResult>> = {
  [VIEWING]: {
    [`true ${ACCOMPANIED_VIEWING}`]: { ask: '您已经购买并支付陪看货服务，是否转为代看货？', change: true },
    [`true ${VIEWING}`]: { ask: '您已购买并支付代看货,是否查看详情？' },
    [`false ${ACCOMPANIED_VIEWING}`]: { ask: '您已经购买陪看货服务，是否修改为代看货服务？', change: true },
    [`false ${VIEWING}`]: { ask: '您已经购买代看货服务，是否前往支付？' },
  },
  [ACCOMPANIED_VIEWING]: {
    [`true ${ACCOMPANIED_VIEWING}`]: { ask: '您已经购买并支付陪看货服务，是否前往查看详情？' },
    [`true ${VIEWING}`]: { ask: '您已经购买并支付代看货服务，是否前往查看详情？' },
    [`false ${ACCOMPANIED_VIEWING}`]: { ask: '您已经购买陪看货，是否前往支付？' },
    [`false ${VIEWING}`]: { ask: '您已经购买代看货，是否修改为陪看货？', change: true },
  },
  [PICK_UP]: {
    [`true ${PICK_UP}`]: { ask: '您已经购买并支付陪提货服务，是否前往查看详情？' },
    [`false ${PICK_UP}`]: { ask: '您已经购买陪提货服务，是否前往支付？' },
  },
}

/** Formats minutes: 1530 becomes "1天1小时30分钟". */
export function min_to_day(minutes: number): string {
  const parts = [Math.floor(minutes / 1_440), Math.floor((minutes % 1_440) / 60), Math.floor(minutes % 60)]
  return parts.map((count, n) => (count > 0 ? `${count}${['天', '小时', '分钟'][n]}` : '')).join('')
}

export const currentOrder = (orders: ServiceOrder[]): ServiceOrder | undefined =>
  orders.find((order) => order.id_serv_order && isCurrent(order))
