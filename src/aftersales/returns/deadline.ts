import { computed, ref, shallowRef, watch } from 'vue'
import { askTaskTimes, type TaskTimes } from '../../trade/order/deadlines'
import type { LoadedTrade } from '../../trade/order/order'
import type { StateLog } from '../../trade/order/record'
import { useScreen } from '../../shell/navigation'
import { server } from '../../shell/server'

/**
 * Until when a step of a return may take: so long after the order came into its state. What isn't known is asked for
 * again when the screen next shows.
 */
export function useDue(trade: LoadedTrade, limit: keyof TaskTimes) {
  const screen = useScreen()
  const times = shallowRef<TaskTimes>()
  const since = ref<number>()

  async function readTimes(): Promise<void> {
    const answer = await askTaskTimes()
    if (answer?.res === 's') times.value = answer.data
    if (answer?.res === 'f') screen.banner(answer.msg)
  }

  async function getStateLog(): Promise<void> {
    const { id_order, order } = trade
    const answer = await server.get<StateLog | null>(`/icorder/log/${id_order}/${order!.state_order}`)
    if (answer?.res === 's') since.value = Number(answer.data?.ltm_create) || undefined
    if (answer?.res === 'f') screen.banner(answer.msg)
  }

  watch(() => trade.order, getStateLog)
  screen.on('show', () => {
    if (!times.value) void readTimes()
    if (trade.order && !since.value) void getStateLog()
  })

  return computed(() => {
    const most = parseInt(String(times.value?.[limit]))
    return since.value && most ? since.value + most : undefined
  })
}
