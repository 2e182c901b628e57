import { computed } from 'vue'
import { useLoad } from '../../shell/load'
import { askStateLog, askStepTimeLimits, type StepTimeLimits } from '../../trade/order/api'
import type { LoadedTrade } from '../../trade/order/order'

/** Until when a step of a return may take: so long after the order came into its state. */
export function useReturnDeadline(trade: LoadedTrade, limit: keyof StepTimeLimits) {
  const times = useLoad(askStepTimeLimits, { reportErrorTo: 'banner', once: true })
  const since = useLoad(() => askStateLog(trade.id_order, trade.order!.state_order), {
    dependsOn: () => trade.order,
    reportErrorTo: 'banner',
  })
  return computed(() => {
    const [from, most] = [Number(since.data?.ltm_create), parseInt(String(times.data?.[limit]))]
    return from && most ? from + most : undefined
  })
}
