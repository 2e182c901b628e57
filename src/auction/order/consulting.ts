import { ref, shallowRef, watch } from 'vue'
import { useLatest, useOnce } from '../../shell/guards'
import { LOST, useScreen } from '../../shell/navigation'
import { server } from '../../shell/server'
import { askPayment, isPaid, makePayment, type PaymentRecord } from '../../wallet/payments'
import { awaitsWord, useWechatPay } from '../../wallet/wechat_pay'
import { FORM, type Trade } from './order'
import type { Fee } from './record'

/** The payment that was last begun for each fee, also when its screen has closed. */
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
    const { data: made } = answer
    if (!made) return void (shown.value = await creatConsult())
    if (isPaid(made)) return fun_order_confirm()
    const last = begun.get(String(made.id))
    if (last && awaitsWord('consulting', made.id)) {
      fee.value = { ...made, payment: last }
      screen.banner('您已付款，正在等待支付结果，请勿重复支付')
      return void go_pay()
    }

    // The platform may not have heard yet of a payment that WeChat knows.
    if (!last && !(await make_payment(made))) return
    const state = await latest(askPayment('consulting', begun.get(String(made.id))!.id_payment))
    if (!screen.took(state)) return
    if (isPaid(state.data)) return fun_order_confirm()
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
    begun.set(String(made.id), answer.data)
    fee.value = { ...made, payment: answer.data }
    return true
  }

  const go_pay = useOnce(async () => {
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
