import { ref, shallowRef } from 'vue'
import { useLatest, useOnce } from '../../shell/guards'
import { LOST, useScreen } from '../../shell/navigation'
import { server } from '../../shell/server'
import { askPayment, isPaid, makePayment, type PaymentRecord } from '../../wallet/payments'
import { awaitsWord, useWechatPay } from '../../wallet/wechat_pay'
import { FORM, type Trade } from './order'
import type { Fee } from './record'

/** The payment that was begun for each fee, also when its screen has closed: WeChat takes no money twice for the same one. */
const begun = new Map<string, PaymentRecord>()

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
    if (isPaid(answer.data)) return fun_order_confirm()
    if (!answer.data) return void ((await creatConsult()) && (shown.value = true))

    // The platform may not have heard yet of a payment that WeChat knows.
    const ready = await make_payment(answer.data)
    if (!ready) return
    const state = await latest(askPayment('consulting', ready.payment.id_payment))
    if (!screen.took(state)) return
    if (isPaid(state.data)) return fun_order_confirm()
    if (!awaitsWord('consulting', ready.id)) return void (shown.value = true)
    screen.banner('您已付款，正在等待支付结果，请勿重复支付')
    void go_pay()
  })

  async function creatConsult() {
    const answer = await latest(server.post<Fee>(`/consult/order/${trade.id}/add/2`, undefined, FORM))
    if (!screen.took(answer)) return undefined
    return answer.data ? make_payment(answer.data) : void screen.banner(LOST, 3)
  }

  async function make_payment(made: Fee) {
    const key = String(made.id)
    if (!begun.has(key)) {
      const answer = await latest(makePayment('consulting', made.id))
      if (!screen.took(answer)) return undefined
      if (!answer.data) return void screen.banner(LOST, 3)
      begun.set(key, answer.data)
    }
    return (fee.value = { ...made, payment: begun.get(key)! })
  }

  const go_pay = useOnce(async () => {
    const { id, payment } = fee.value!
    const paid = await pay('consulting', {
      id_ref: id,
      payment,
      async renew() {
        const anew = await creatConsult()
        return anew && { id_ref: anew.id, payment: anew.payment }
      },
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

  async function fun_order_confirm(): Promise<void> {
    shown.value = false
    const answer = await server.post('/buyers/order/confirm', { id_order: trade.id }, FORM)
    if (trade.took(answer) && !answer?.data) screen.banner(LOST, 3)
  }

  return { shown, fee, checkConsultPay, go_pay }
}
