import { ref, shallowRef } from 'vue'
import { useScreen } from '../../shell/navigation'
import { listOf, server } from '../../shell/server'
import type { Dispute, Order } from '../../trade/order/record'
import { defaultReminder } from '../../trade/order/state'

/** What the buyer has complained about before he had the goods, with his photos. An order without a dispute has none. */
export function useDispute(id_order: string) {
  const screen = useScreen()
  const dispute = shallowRef<Dispute | null>()
  const photos = ref<string[]>([])

  async function load({ flag_dispute }: Pick<Order, 'flag_dispute'>): Promise<void> {
    const [record, pictures] = await Promise.all([
      server.get<Dispute | null>(`/icorder/dispute/get/${id_order}`),
      flag_dispute
        ? server.get<{ index_pic: number; name_pic: string }[]>(`/icorder/dispute/pics/${id_order}`)
        : undefined,
    ])
    if (record?.res === 's') dispute.value = record.data ?? dispute.value
    // Later places hold what the seller answered.
    if (pictures?.res === 's') {
      const own = listOf(pictures.data).filter(({ index_pic }) => index_pic >= 1 && index_pic <= 4)
      photos.value = own.map(({ name_pic }) => name_pic)
    }
    const refused = [record, pictures].find((answer) => answer?.res === 'f')
    if (refused) screen.banner(refused.msg)
  }

  /** Why an order was closed. What the platform decided comes first, when it has cost the seller something. */
  function whyClosed({ state_order, flag_dispute, forfeit }: Order): string {
    const decided = flag_dispute && forfeit > 0 && dispute.value?.result
    return (decided ? `${decided};` : '') + defaultReminder(state_order)
  }
  return { dispute, photos, load, whyClosed }
}
