import { computed } from 'vue'
import { askBuyerDispute, askBuyerDisputePhotos } from '../../aftersales/api'
import { useLoad } from '../../shell/load'
import type { LoadedTrade } from '../../trade/order/order'
import type { Order } from '../../trade/order/record'
import { defaultReminder } from '../../trade/order/state'

/** Loads the dispute that the buyer of an order opened before he confirmed receipt, with his photos. */
export function useDispute(trade: LoadedTrade) {
  const disputed = () => trade.order?.flag_dispute && trade.order
  // For the buyer, the dispute is loaded even without `flag_dispute`: if he has opened it only a moment ago, the flag
  // may not be set yet.
  const mayHaveDispute = trade.side === 'buyer' ? () => trade.order : disputed
  const dispute = useLoad(() => askBuyerDispute(trade.id_order), { dependsOn: mayHaveDispute, reportErrorTo: 'banner' })
  const pictures = useLoad(() => askBuyerDisputePhotos(trade.id_order), {
    dependsOn: disputed,
    reportErrorTo: 'banner',
  })
  // The response also contains the seller's photos. The buyer's photos have an `index_pic` from 1 to 4.
  const buyerPhotos = computed(() => (pictures.data ?? []).filter(({ index_pic }) => index_pic >= 1 && index_pic <= 4))

  /**
   * Returns the reason why an order was closed. If the seller had to pay a penalty, the text begins with the platform's
   * decision on the dispute.
   */
  function whyClosed({ state_order, flag_dispute, forfeit }: Order): string {
    const decision = flag_dispute && forfeit > 0 && dispute.data?.result
    return (decision ? `${decision};` : '') + defaultReminder(state_order)
  }
  return {
    dispute,
    photos: computed(() => buyerPhotos.value.map(({ name_pic }) => name_pic)),
    /** Whether the dispute or its photos are still loading. */
    coming: computed(() => [dispute, pictures].some(({ placeholder }) => placeholder.state === 'loading')),
    whyClosed,
  }
}
