import { computed } from 'vue'
import { askBuyerDispute, askBuyerDisputePhotos } from '../../aftersales/api'
import { useLoad } from '../../shell/load'
import type { LoadedTrade } from '../../trade/order/order'
import type { Order } from '../../trade/order/record'
import { defaultReminder } from '../../trade/order/state'

/** What the buyer has complained about before he had the goods, with his photos. An order without a dispute has none. */
export function useDispute(trade: LoadedTrade) {
  const disputed = () => trade.order?.flag_dispute && trade.order
  const known = trade.side === 'buyer' ? () => trade.order : disputed // the buyer may have complained a moment ago
  const dispute = useLoad(() => askBuyerDispute(trade.id_order), { dependsOn: known, reportErrorTo: 'banner' })
  const pictures = useLoad(() => askBuyerDisputePhotos(trade.id_order), {
    dependsOn: disputed,
    reportErrorTo: 'banner',
  })
  // Later places hold what the seller answered.
  const own = computed(() => (pictures.data ?? []).filter(({ index_pic }) => index_pic >= 1 && index_pic <= 4))

  /** Why an order was closed. What the platform decided comes first, when it has cost the seller something. */
  function whyClosed({ state_order, flag_dispute, forfeit }: Order): string {
    const decided = flag_dispute && forfeit > 0 && dispute.data?.result
    return (decided ? `${decided};` : '') + defaultReminder(state_order)
  }
  return {
    dispute,
    photos: computed(() => own.value.map(({ name_pic }) => name_pic)),
    /** One of them is still to come. */
    coming: computed(() => [dispute, pictures].some(({ placeholder }) => placeholder.state === 'loading')),
    whyClosed,
  }
}
