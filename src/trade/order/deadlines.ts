import { type ShallowRef, shallowRef, watch } from 'vue'
import { useScreen } from '../../shell/navigation'
import { server } from '../../shell/server'
import type { LoadedTrade } from './order'
import type { Order } from './record'

/** How long each step of an order may take, in milliseconds. They come as numbers or as text. */
export type TaskTimes = Record<
  'LTM_RCV_END' | 'LTM_AGREE_RETURN' | 'LTM_RETURN_SEND' | 'LTM_RECV_RETURN',
  number | string
>
export const askTaskTimes = () => server.get<TaskTimes>('/icorder/task/times')

/** The same for a screen: read whenever it shows, so that an answer that got lost is asked for again. */
export function useTaskTimes(): ShallowRef<TaskTimes | undefined> {
  const screen = useScreen()
  const times = shallowRef<TaskTimes>()
  screen.on('show', async () => {
    const answer = await askTaskTimes()
    if (answer?.res === 's') times.value = answer.data
    if (answer?.res === 'f') screen.banner(answer.msg)
  })
  return times
}

const DAY = 86_400_000

/**
 * What a shipped order counts down to: first (phase 1) the end of its delivery, with the days that the buyer has added;
 * once the plain deadline has passed, the moment when it counts as received. As long as the table hasn't come, that
 * moment is not known.
 */
export function receiptDue(
  { ltm_receive, delay_days }: Pick<Order, 'ltm_receive' | 'delay_days'>,
  times: TaskTimes | undefined,
  now: number,
): { phase: 1 | 2; to: number | undefined } {
  const extended = Number(ltm_receive) + Number(delay_days) * DAY
  if (now < Number(ltm_receive)) return { phase: 1, to: extended }
  return { phase: 2, to: times && extended + Number(times.LTM_RCV_END) }
}

/** When the time of a step has run out, the server moves the order on: it is read again, and shows what has come of it. */
export function useDeadline(trade: LoadedTrade, isOver: () => boolean): void {
  const screen = useScreen()
  watch(isOver, (over) => over && screen.after(2_000, () => void trade.load({ quiet: true })))
}
