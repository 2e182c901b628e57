import { ref, shallowRef, watch } from 'vue'
import { useLatest, useOnce } from '../../shell/guards'
import { LOST, useScreen } from '../../shell/navigation'
import { server } from '../../shell/server'
import { begunPayment } from '../../trade/payment/begun'
import { askPayment, isPaid } from '../../trade/payment/payments'
import { useWechatPay } from '../../trade/payment/wechat_pay'
import { FORM, type Trade } from './order'
import type { Fee } from './record'

/**
 * Before the buyer confirms what he has won, he pays the platform's consulting fee: `checkConsultPay` finds out whether
 * he has, and opens the box if not.
 */
export function useConsulting(trade: Trade) {
  const screen = useScreen()
  const latest = useLatest()
  const pay = useWechatPay()
  const shown = ref(false)
  const fee = shallowRef<Fee>()

  const askFee = () => server.get<Fee | null>(`/consult/payment/${trade.id}`, {}, FORM)

  const checkConsultPay = useOnce(async () => {
    if (go_pay.busy) return screen.banner('咨询费正在支付，请等待支付结果，请勿重复支付')
    const answer = await latest(askFee())
    if (!screen.took(answer)) return
    if (isPaid(answer.data)) return confirmPaid()
    if (answer.data) fee.value = answer.data
    else if (!(await creatConsult())) return

    // The platform may not have heard yet of a payment that WeChat knows.
    const begun = begunPayment('consulting', trade.id).get()
    if (begun?.stands === 'taken') return void go_pay()
    const state = begun && (await latest(askPayment('consulting', begun.id_payment)))
    if (isPaid(state?.data)) return confirmPaid()
    // If the server won't speak of that payment, the next step asks the user, who could never pay otherwise.
    if (!begun || (state?.res === 'f' && !state.response_status) || screen.took(state)) shown.value = true
  })

  /** Has the fee reckoned. */
  async function creatConsult(): Promise<boolean> {
    const answer = await latest(server.post<Fee>(`/consult/order/${trade.id}/add/2`, undefined, FORM))
    if (!screen.took(answer)) return false
    if (answer.data) fee.value = answer.data
    else screen.banner(LOST, 3)
    return !!answer.data
  }

  const go_pay = useOnce(async () => {
    // It may have been paid on another device since the box opened.
    const now = await latest(askFee())
    if (!screen.took(now)) return
    if (isPaid(now.data)) return confirmPaid()
    const paid = await pay('consulting', {
      item: trade.id,
      order: async (anew) => (anew && !(await creatConsult()) ? undefined : { id_ref: fee.value!.id }),
      also: {
        pace: 2_000,
        async ask() {
          const answer = await askFee()
          if (answer?.res === 'f') screen.banner(answer.msg)
          return isPaid(answer?.data)
        },
      },
    })
    if (paid) await confirmPaid()
  })

  /** Whoever has paid before, perhaps on another device, may have confirmed there too. */
  async function confirmPaid(): Promise<void> {
    await trade.load()
    if (Number(trade.order!.state_flow) === 1) await fun_order_confirm()
  }

  async function fun_order_confirm(): Promise<void> {
    shown.value = false
    const answer = await server.post('/buyers/order/confirm', { id_order: trade.id }, FORM)
    if ((await trade.took(answer)) && !answer?.data) screen.banner(LOST, 3)
  }

  // Whose order has been closed meanwhile pays no fee for it.
  watch(
    () => Number(trade.order?.state_flow),
    (state) => state !== 1 && (shown.value = false),
  )

  return { shown, fee, checkConsultPay, go_pay }
}
