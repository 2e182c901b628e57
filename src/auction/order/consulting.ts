import { ref, shallowRef, watch } from 'vue'
import { useScreen } from '../../shell/navigation'
import { NETWORK_ERROR } from '../../shell/screen_messages'
import { useTapAction } from '../../shell/tap_action'
import { askConsultingFee, type ConsultingFee, createConsultingOrder, isRecordPaid } from '../../trade/payment/api'
import {
  ALREADY_PAID,
  deliverPendingPurchases,
  isPaidButNotDelivered,
  paymentMemory,
} from '../../trade/payment/payment_delivery'
import { useWechatPay } from '../../trade/payment/wechat_pay'
import { confirmWon } from '../api'
import type { AuctionTrade } from './order'
import { isUnconfirmed } from './states'

/**
 * Handles the consulting fee, which the buyer must pay to the platform before he can confirm his auction order.
 * `checkConsultPay` opens the payment sheet, or confirms the order at once if the fee is already paid. After a payment,
 * the app confirms the order by itself.
 */
export function useConsulting(trade: AuctionTrade) {
  const screen = useScreen()
  const pay = useWechatPay(() => trade.load()) // reloads the order after the fee was paid and the order was confirmed
  const shown = ref(false)
  const fee = shallowRef<ConsultingFee>()

  screen.on('show', async () => {
    if (await deliverPendingPurchases('consulting')) await trade.load()
  })

  const memory = paymentMemory('consulting', trade.id)
  /**
   * Returns an error text if the buyer can't cancel the order or pay the consulting fee now, because a payment of the
   * fee is under way.
   */
  function blockedReason(): string | undefined {
    const payment = isUnconfirmed(trade.order?.state_flow) && memory.get()
    if (payment && isPaidButNotDelivered(payment)) return ALREADY_PAID
    return go_pay.busy ? '咨询费正在支付，请等待支付结果，请勿重复支付' : undefined
  }

  const checkConsultPay = useTapAction(async () => {
    if (go_pay.busy) return screen.showBanner(blockedReason())
    const response = await screen.ifStillHere(askConsultingFee(trade.id))
    if (!screen.checkSuccess(response)) return
    if (isRecordPaid(response.data)) return fun_order_confirm()
    if (response.data) fee.value = response.data
    else if (!(await screen.ifStillHere(creatConsult()))) return

    // The server's record of the fee can still be unpaid when WeChat already has the money. So the app also asks about
    // the last payment that is stored on this device. If it gets no response, `go_pay` asks again before the user can
    // pay.
    const payment = memory.get()
    if (payment && isPaidButNotDelivered(payment)) return void go_pay()
    const state = payment && (await screen.ifStillHere(memory.ask(payment)))
    if (isRecordPaid(state?.data)) return fun_order_confirm()
    shown.value = true
  })

  /**
   * Makes the server calculate the fee, and stores the fee in `fee`. Returns whether that worked; otherwise the banner
   * shows the error.
   */
  async function creatConsult(): Promise<boolean> {
    const response = await createConsultingOrder(trade.id)
    if (!screen.checkSuccess(response)) return false
    if (response.data) fee.value = response.data
    else screen.showBanner(NETWORK_ERROR, 3)
    return !!response.data
  }

  const go_pay = useTapAction(async () => {
    // The fee may have been paid on another device since the sheet opened.
    const now = await screen.ifStillHere(askConsultingFee(trade.id))
    if (!screen.checkSuccess(now)) return
    if (isRecordPaid(now.data)) return fun_order_confirm()
    await pay('consulting', {
      item: trade.id,
      order: async (anew) => (anew && !(await creatConsult()) ? undefined : { id_ref: fee.value!.id }),
    })
    // Closes the sheet if the fee is paid but the server refuses to confirm the order now. The app retries the
    // confirmation later.
    if (memory.get()?.stands === 'refused') shown.value = false
  })

  async function fun_order_confirm(): Promise<void> {
    shown.value = false
    const confirmed = await confirmWon(trade.id, (response) => screen.checkSuccess(response))
    if (typeof confirmed === 'object') screen.showBanner(confirmed.refused)
    const payment = memory.get()
    // Marks the payment as delivered. Otherwise, the app would find the payment later and report its success a second
    // time.
    if (confirmed === true && payment) memory.save(payment, 'done')
    await trade.load()
  }

  // Closes the payment sheet when the order has been confirmed or closed: no fee is due any more.
  watch(
    () => isUnconfirmed(trade.order?.state_flow),
    (unconfirmed) => !unconfirmed && (shown.value = false),
  )

  return { shown, fee, blockedReason, checkConsultPay, go_pay }
}
