import { computed, shallowRef, watch } from 'vue'
import type { LoadedTrade } from '../../trade/order/order'
import type { Dispute } from '../../trade/order/record'
import { useOnce } from '../../shell/guards'
import { useScreen } from '../../shell/navigation'
import { ask } from '../../shell/over'
import { listOf, server } from '../../shell/server'

/**
 * What the seller has against a return (type 2), or against what came back (3): whether he has said it already, and the
 * way to its form.
 */
export function useObjection(trade: LoadedTrade, type: 2 | 3) {
  const screen = useScreen()
  const disputes = shallowRef<Dispute[]>([])

  watch(
    () => trade.order,
    async () => {
      const answer = await server.get<Dispute[] | null>(`/icorder/dispute/get/saler/${trade.id_order}`)
      if (answer?.res === 's') disputes.value = listOf(answer.data)
      if (answer?.res === 'f') screen.banner(answer.msg)
    },
  )

  return {
    raised: computed(() => !!disputes.value.findLast((dispute) => Number(dispute.type) === type)?.detail),
    /** Nothing is sent before the form is. */
    initiateDispute: useOnce(async () => {
      const text = '发起争议交易将停止，是否确定发起？'
      if (!(await ask({ text, confirm: '发起争议', cancel: '关闭' }))) return
      const url_name = type === 2 ? 'wait_agree_seller' : 'wait_return_receipt_seller'
      screen.replace('/moduleIC/pages/goods/disputed_seller', { id: trade.id_order, url_name, type })
    }),
  }
}
