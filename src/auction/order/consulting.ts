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
 * Before the buyer confirms what he has won, he pays the platform's consulting fee: `checkConsultPay` finds out whether
 * he has, and opens the box if not. What he has paid is confirmed without him.
 */
export function useConsulting(trade: AuctionTrade) {
  const screen = useScreen()
  const pay = useWechatPay(() => trade.load()) // it has been confirmed with the payment
  const shown = ref(false)
  const fee = shallowRef<ConsultingFee>()

  screen.on('show', async () => {
    if (await deliverPendingPurchases('consulting')) await trade.load()
  })

  const memory = paymentMemory('consulting', trade.id)
  /** Why nothing else can be done with the order: its fee is being paid, or the money has gone. */
  function blockedReason(): string | undefined {
    const begun = isUnconfirmed(trade.order?.state_flow) && memory.get()
    if (begun && isPaidButNotDelivered(begun)) return ALREADY_PAID
    return go_pay.busy ? '咨询费正在支付，请等待支付结果，请勿重复支付' : undefined
  }

  const checkConsultPay = useTapAction(async () => {
    if (go_pay.busy) return screen.showBanner(blockedReason())
    const response = await screen.ifStillHere(askConsultingFee(trade.id))
    if (!screen.checkSuccess(response)) return
    if (isRecordPaid(response.data)) return fun_order_confirm()
    if (response.data) fee.value = response.data
    else if (!(await screen.ifStillHere(creatConsult()))) return

    // The platform may not have heard yet of a payment that WeChat knows. What can't be learnt now is asked again before he pays.
    const begun = memory.get()
    if (begun && isPaidButNotDelivered(begun)) return void go_pay()
    const state = begun && (await screen.ifStillHere(memory.ask(begun)))
    if (isRecordPaid(state?.data)) return fun_order_confirm()
    shown.value = true
  })

  /** Has the fee reckoned. */
  async function creatConsult(): Promise<boolean> {
    const response = await createConsultingOrder(trade.id)
    if (!screen.checkSuccess(response)) return false
    if (response.data) fee.value = response.data
    else screen.showBanner(NETWORK_ERROR, 3)
    return !!response.data
  }

  const go_pay = useTapAction(async () => {
    // It may have been paid on another device since the box opened.
    const now = await screen.ifStillHere(askConsultingFee(trade.id))
    if (!screen.checkSuccess(now)) return
    if (isRecordPaid(now.data)) return fun_order_confirm()
    await pay('consulting', {
      item: trade.id,
      order: async (anew) => (anew && !(await creatConsult()) ? undefined : { id_ref: fee.value!.id }),
    })
    if (memory.get()?.stands === 'refused') shown.value = false // he has paid, and can do something else
  })

  async function fun_order_confirm(): Promise<void> {
    shown.value = false
    const confirmed = await confirmWon(trade.id, (response) => screen.checkSuccess(response))
    if (typeof confirmed === 'object') screen.showBanner(confirmed.refused)
    const begun = memory.get()
    if (confirmed === true && begun) memory.save(begun, 'done') // or the app would tell him so later
    await trade.load()
  }

  // Whose order has been closed meanwhile pays no fee for it, nor does who has paid it.
  watch(
    () => isUnconfirmed(trade.order?.state_flow),
    (open) => !open && (shown.value = false),
  )

  return { shown, fee, blockedReason, checkConsultPay, go_pay }
}
