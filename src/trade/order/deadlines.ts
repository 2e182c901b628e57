import { watch } from 'vue'
import { useScreen } from '../../shell/navigation'
import { usePoll } from '../../shell/timers'
import type { StepTimeLimits } from './api'
import type { LoadedTrade } from './order'
import type { Order } from './record'
import { isPaymentMatching, mayPay } from './state'

const DAY = 86_400_000

/**
 * Returns when the countdown of a shipped order ends (`to`). Phase 1, before the delivery deadline: at the deadline
 * plus the days that the buyer has added. Phase 2, after the deadline: when the goods automatically count as received
 * (undefined until `times` is loaded).
 */
export function receiptDeadline(
  { ltm_receive, delay_days }: Pick<Order, 'ltm_receive' | 'delay_days'>,
  times: StepTimeLimits | null | undefined,
  now: number,
): { phase: 1 | 2; to: number | undefined } {
  const extended = Number(ltm_receive) + Number(delay_days) * DAY
  if (now < Number(ltm_receive)) return { phase: 1, to: extended }
  return { phase: 2, to: times ? extended + Number(times.LTM_RCV_END) : undefined }
}

/** Reloads an order 2 seconds after `isOver` turns true. By then, the server has moved the order to its next state. */
export function useReloadAtDeadline(trade: LoadedTrade, isOver: () => boolean): void {
  const screen = useScreen()
  watch(isOver, (over) => over && screen.after(2_000, () => void trade.load()))
}

/**
 * Reloads an order every 3 seconds until the servers have booked its payment, which takes moments. Doesn't poll for
 * bank transfers, because the platform needs hours to match them to their orders.
 */
export function pollUntilPaid(trade: LoadedTrade): void {
  const screen = useScreen()
  const isBehind = () => mayPay(trade.order) || (isPaymentMatching(trade.order) && trade.order?.type_pay !== 1)
  const catchUp = usePoll(3_000, async () => {
    if (screen.state.shown) await trade.load()
    return !isBehind()
  })
  watch(isBehind, (behind) => behind && catchUp.start())
}
