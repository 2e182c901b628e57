import { computed } from 'vue'
import { useNow } from '../../common/time_left'
import { useLoad } from '../../shell/load'
import { askStepTimeLimits } from '../../trade/order/api'
import { receiptDeadline, useReloadAtDeadline } from '../../trade/order/deadlines'
import type { LoadedTrade } from '../../trade/order/order'

/**
 * Returns the countdown for a shipped order. `due`: its end, from `receiptDeadline`. `counting`: false if there is no
 * countdown, for example during a dispute. At the end, the goods automatically count as received, so the order is
 * reloaded.
 */
export function useReceiptDeadline(trade: LoadedTrade) {
  const now = useNow()
  const times = useLoad(askStepTimeLimits, { reportErrorTo: 'banner' })
  const due = computed(() => receiptDeadline(trade.order!, times.data, now.value))
  const counting = computed(() => !!trade.order && trade.live && !trade.order.flag_dispute && !!due.value.to)
  useReloadAtDeadline(trade, () => counting.value && now.value > due.value.to!)
  return { now, due, counting }
}
