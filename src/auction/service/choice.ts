import { ACCOMPANIED_VIEWING, PICK_UP, VIEWING } from './kinds'
import { isCurrent, isPaid, type ServiceOrder } from './order'

/** What is known when somebody chooses a service for a lot. */
export interface ChoiceContext {
  /** Minutes before an auction: until then the buyer can go there with somebody (`p2`), or have it seen (`p3`). */
  time: { p2: number; p3: number }
  /** Milliseconds until bidding starts and ends; nothing while the lot isn't known. */
  starts?: number
  ends?: number
  /** He has won the lot. */
  is_get: boolean
  /** There is a service already, and whether it is paid, once that is known. */
  ordered: boolean
  pay_data?: Pick<ServiceOrder, 'pay_flag' | 'id_serv'>
}

/** Why not, or a question; with `change` a yes turns the order that there is into this kind. */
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

/** By the kind that is chosen; then whether the order that there is has been paid, and its kind. */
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

/** 1530 minutes are 1天1小时30分钟. */
export function min_to_day(minutes: number): string {
  const parts = [Math.floor(minutes / 1_440), Math.floor((minutes % 1_440) / 60), Math.floor(minutes % 60)]
  return parts.map((count, n) => (count > 0 ? `${count}${['天', '小时', '分钟'][n]}` : '')).join('')
}

export const currentOrder = (orders: ServiceOrder[]): ServiceOrder | undefined =>
  orders.find((order) => order.id_serv_order && isCurrent(order))
