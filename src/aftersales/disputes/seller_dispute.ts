import { computed } from 'vue'
import { showConfirm } from '../../shell/dialogs'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { useTapAction } from '../../shell/tap_action'
import type { LoadedTrade } from '../../trade/order/order'
import { askSellerDisputes } from '../api'

/**
 * Lets the seller open a dispute against a return request (`type` 2) or about the returned goods (`type` 3). The
 * returned `raised` is true if he has already opened this dispute.
 */
export function useSellerDispute(trade: LoadedTrade, type: 2 | 3) {
  const screen = useScreen()
  const objections = useLoad(() => askSellerDisputes(trade.id_order), {
    dependsOn: () => trade.order,
    reportErrorTo: 'banner',
  })

  return {
    raised: computed(() => !!objections.data?.findLast((objection) => Number(objection.type) === type)?.detail),
    /** Opens the form for the dispute. Nothing is sent before the seller submits the form. */
    initiateDispute: useTapAction(async () => {
      const text = '发起争议交易将停止，是否确定发起？'
      if (!(await screen.ifStillHere(showConfirm({ text, confirm: '发起争议', cancel: '关闭' })))) return
      const url_name = type === 2 ? 'wait_agree_seller' : 'wait_return_receipt_seller'
      screen.replace('/moduleIC/pages/goods/disputed_seller', { id: trade.id_order, url_name, type })
    }),
  }
}
