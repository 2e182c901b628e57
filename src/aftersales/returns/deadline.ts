import { computed } from 'vue'
import { useLoad } from '../../shell/load'
import { askStateTime, askStepTimeLimits, type StepTimeLimits } from '../../trade/order/api'
import type { LoadedTrade } from '../../trade/order/order'

/**
 * Returns the deadline for the current step of a return, in ms since 1970: the time when the order entered its current
 * state, plus the time that the servers allow for this step (`limit` is its name in `StepTimeLimits`).
 */
export function useReturnDeadline(trade: LoadedTrade, limit: keyof StepTimeLimits) {
  const times = useLoad(askStepTimeLimits, { reportErrorTo: 'banner', once: true })
  const stateLog = useLoad(() => askStateTime(trade.id_order, trade.order!.state_order), {
    dependsOn: () => trade.order,
    reportErrorTo: 'banner',
  })
  return computed(() => {
    const [from, most] = [Number(stateLog.data?.ltm_create), parseInt(String(times.data?.[limit]))]
    return from && most ? from + most : undefined
  })
}
