import { ref, shallowRef, watch } from 'vue'
import { storage } from '../../platform/storage'
import { useLatest, useOnce } from '../../shell/guards'
import { LOST, useScreen } from '../../shell/navigation'
import { server } from '../../shell/server'
import { askPayment, isPaid, makePayment, type PaymentRecord } from '../../wallet/payments'
import { awaitsWord, useWechatPay } from '../../wallet/wechat_pay'
import { FORM, type Trade } from './order'
import type { Fee } from './record'

/**
 * Where the payment that was last begun for a fee is kept. It outlives the app, which the phone may end while WeChat is in
 * front: who comes back is asked for money only once that payment has been asked for.
 */
const begun = (made: Fee) => `consulting ${made.id}`

/**
 * Before the buyer confirms what he has won, he pays the platform's consulting fee: `checkConsultPay` finds out whether
 * he has, and opens the box if not. He never pays it twice, wherever he has left the way before.
 */
export function useConsulting(trade: Trade) {
  const screen = useScreen()
  const latest = useLatest()
  const pay = useWechatPay()
  const shown = ref(false)
  const fee = shallowRef<Fee & { payment: PaymentRecord }>()

  const askFee = () => server.get<Fee | null>(`/consult/payment/${trade.id}`, {}, FORM)

  const checkConsultPay = useOnce(async () => {
    if (go_pay.busy) return screen.banner('咨询费正在支付，请等待支付结果，请勿重复支付')
    const answer = await latest(askFee())
    if (!screen.took(answer)) return
    const { data: made } = answer
    if (!made) return void (shown.value = await creatConsult())
    if (isPaid(made)) return confirmPaid()
    const last = storage.get(begun(made))
    if (last && awaitsWord('consulting', made.id)) {
      fee.value = { ...made, payment: { id_payment: last } }
      screen.banner('您已付款，正在等待支付结果，请勿重复支付')
      return void go_pay()
    }

    // The platform may not have heard yet of a payment that WeChat knows.
    if (!last && !(await make_payment(made))) return
    const state = await latest(askPayment('consulting', last || fee.value!.payment.id_payment))
    if (!screen.took(state)) return
    if (isPaid(state.data)) return confirmPaid()
    shown.value = !last || (await make_payment(made))
  })

  /** Has the fee reckoned, and begins its payment. */
  async function creatConsult(): Promise<boolean> {
    const answer = await latest(server.post<Fee>(`/consult/order/${trade.id}/add/2`, undefined, FORM))
    if (!screen.took(answer)) return false
    if (answer.data) return make_payment(answer.data)
    screen.banner(LOST, 3)
    return false
  }

  async function make_payment(made: Fee): Promise<boolean> {
    const answer = await latest(makePayment('consulting', made.id))
    if (!screen.took(answer)) return false
    if (!answer.data) {
      screen.banner(LOST, 3)
      return false
    }
    storage.set(begun(made), String(answer.data.id_payment))
    fee.value = { ...made, payment: answer.data }
    return true
  }

  const go_pay = useOnce(async () => {
    if (!awaitsWord('consulting', fee.value!.id)) {
      // It may have been paid on another device since the box opened.
      const now = await latest(askFee())
      if (!screen.took(now)) return
      if (isPaid(now.data)) return confirmPaid()
    }
    const given = () => ({ id_ref: fee.value!.id, payment: fee.value!.payment })
    const paid = await pay('consulting', {
      ...given(),
      renew: async () => ((await creatConsult()) ? given() : undefined),
      also: {
        pace: 2_000,
        async ask() {
          const answer = await askFee()
          if (answer?.res === 'f') screen.banner(answer.msg)
          return isPaid(answer?.data)
        },
      },
    })
    if (paid !== undefined) await fun_order_confirm()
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
