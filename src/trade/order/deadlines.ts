import { watch } from 'vue'
import { useScreen } from '../../shell/navigation'
import { usePoll } from '../../shell/timers'
import type { StepTimeLimits } from './api'
import type { LoadedTrade } from './order'
import type { Order } from './record'
import { isTransferPending, mayPay } from './state'

const DAY = 86_400_000

/**
 * What a shipped order counts down to: first (phase 1) the end of its delivery, with the days that the buyer has added;
 * once the plain deadline has passed, the moment when it counts as received. As long as the table hasn't come, that
 * moment is not known.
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

/** When the time of a step has run out, the server moves the order on: it is read again, and shows what has come of it. */
export function useReloadAtDeadline(trade: LoadedTrade, isOver: () => boolean): void {
  const screen = useScreen()
  watch(isOver, (over) => over && screen.after(2_000, () => void trade.load()))
}

/** A paid order moves on by itself in moments: it is read until it has. Only a transfer is matched for hours. */
export function pollUntilPaid(trade: LoadedTrade): void {
  const screen = useScreen()
  const isBehind = () => mayPay(trade.order) || (isTransferPending(trade.order) && trade.order?.type_pay !== 1)
  const catchUp = usePoll(3_000, async () => {
    if (screen.state.shown) await trade.load()
    return !isBehind()
  })
  watch(isBehind, (behind) => behind && catchUp.start())
}
