import { ref, shallowRef, watch } from 'vue'
import { useOnce } from '../../shell/guards'
import { useScreen } from '../../shell/navigation'
import { LOST } from '../../shell/speaking'
import { askConsultingFee, type ConsultingFee, isPaid, orderConsulting } from '../../trade/payment/api'
import { arrived, begunPayment, isTaken, WAITS } from '../../trade/payment/paid'
import { useWechatPay } from '../../trade/payment/wechat_pay'
import { confirmWon } from '../api'
import type { Trade } from './order'
import { isWon } from './states'

/**
 * Before the buyer confirms what he has won, he pays the platform's consulting fee: `checkConsultPay` finds out whether
 * he has, and opens the box if not. What he has paid is confirmed without him.
 */
export function useConsulting(trade: Trade) {
  const screen = useScreen()
  const pay = useWechatPay(() => trade.load()) // it has been confirmed with the payment
  const shown = ref(false)
  const fee = shallowRef<ConsultingFee>()

  screen.on('show', async () => {
    if (await arrived('consulting')) await trade.load()
  })

  const memory = begunPayment('consulting', trade.id)
  /** Why nothing else can be done with the order: its fee is being paid, or the money has gone. */
  function waits(): string | undefined {
    const begun = isWon(trade.order?.state_flow) && memory.get()
    if (begun && isTaken(begun)) return WAITS
    return go_pay.busy ? '咨询费正在支付，请等待支付结果，请勿重复支付' : undefined
  }

  const checkConsultPay = useOnce(async () => {
    if (go_pay.busy) return screen.banner(waits())
    const answer = await screen.here(askConsultingFee(trade.id))
    if (!screen.took(answer)) return
    if (isPaid(answer.data)) return fun_order_confirm()
    if (answer.data) fee.value = answer.data
    else if (!(await screen.here(creatConsult()))) return

    // The platform may not have heard yet of a payment that WeChat knows. What can't be learnt now is asked again before he pays.
    const begun = memory.get()
    if (begun && isTaken(begun)) return void go_pay()
    const state = begun && (await screen.here(memory.ask(begun)))
    if (isPaid(state?.data)) return fun_order_confirm()
    shown.value = true
  })

  /** Has the fee reckoned. */
  async function creatConsult(): Promise<boolean> {
    const answer = await orderConsulting(trade.id)
    if (!screen.took(answer)) return false
    if (answer.data) fee.value = answer.data
    else screen.banner(LOST, 3)
    return !!answer.data
  }

  const go_pay = useOnce(async () => {
    // It may have been paid on another device since the box opened.
    const now = await screen.here(askConsultingFee(trade.id))
    if (!screen.took(now)) return
    if (isPaid(now.data)) return fun_order_confirm()
    await pay('consulting', {
      item: trade.id,
      order: async (anew) => (anew && !(await creatConsult()) ? undefined : { id_ref: fee.value!.id }),
    })
    if (memory.get()?.stands === 'refused') shown.value = false // he has paid, and can do something else
  })

  async function fun_order_confirm(): Promise<void> {
    shown.value = false
    const confirmed = await confirmWon(trade.id, (answer) => screen.took(answer))
    if (typeof confirmed === 'object') screen.banner(confirmed.refused)
    const begun = memory.get()
    if (confirmed === true && begun) memory.keep(begun, 'done') // or the app would tell him so later
    await trade.load()
  }

  // Whose order has been closed meanwhile pays no fee for it, nor does who has paid it.
  watch(
    () => isWon(trade.order?.state_flow),
    (open) => !open && (shown.value = false),
  )

  return { shown, fee, waits, checkConsultPay, go_pay }
}
