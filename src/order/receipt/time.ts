import { computed } from 'vue'
import { useNow } from '../../common/time_left'
import { useLoad } from '../../shell/load'
import { askTaskTimes } from '../../trade/order/api'
import { receiptDue, useDeadline } from '../../trade/order/deadlines'
import type { LoadedTrade } from '../../trade/order/order'

/** How long the buyer has until the goods count as received. While somebody looks into a complaint, no time runs. */
export function useReceiptTime(trade: LoadedTrade) {
  const now = useNow()
  const times = useLoad(askTaskTimes, { tell: 'banner' })
  const due = computed(() => receiptDue(trade.order!, times.data, now.value))
  const counting = computed(() => !!trade.order && trade.live && !trade.order.flag_dispute && !!due.value.to)
  useDeadline(trade, () => counting.value && now.value > due.value.to!)
  return { now, due, counting }
}
