import { computed, reactive, ref, shallowRef } from 'vue'
import { idAndStatus, paymentState, type SentToBank } from '../../common/bank/payment_state'
import { DONE, parseBankResult, type ParsedBankResult } from '../../common/bank/result'
import { useForm } from '../../common/form'
import { useLatestOnly } from '../../shell/latest_only'
import { msStillInFlight } from '../../shell/lost_responses'
import { useScreen } from '../../shell/navigation'
import { NETWORK_ERROR } from '../../shell/screen_messages'
import type { ApiResponse } from '../../shell/server'
import { useTapAction } from '../../shell/tap_action'
import { usePoll } from '../../shell/timers'
import { userStorage } from '../../shell/user_storage'
import { closeStaleDialog, type LoadedTrade } from '../../trade/order/order'
import { askPayment, confirmPayment, payOrder, renewPayment } from '../api'
import type { Payer } from './payer'

const SIX_DIGITS = /^\d{6}$/
const FAILURE = '支付失败，请重新发起支付'
const IF_LOST = { textIfLost: '网络出错，正在查询支付结果' }

/**
 * Payment requests that have no response yet, keyed by order id. The bank may not know these payments yet. Without this
 * map, a buyer who leaves the checkout and returns could pay a second time.
 */
const runningRequests = new Map<string, Promise<ApiResponse | undefined>>()

/**
 * Pays an order, from the balance or by card with an SMS code. `working` is true from the tap until the bank reports
 * the result; meanwhile the screen disables all other actions on the order. If a response is lost, the money may have
 * moved. Then the app asks the bank, and the buyer can't pay again before the bank has answered.
 */
export function usePayment(trade: LoadedTrade) {
  const screen = useScreen()
  /** Payments and SMS codes without a response, stored on the device for other windows and for page reloads. */
  const memory = userStorage<Omit<SentToBank, 'since'>>('order payment', () => true)

  const payer = shallowRef<Payer>()
  /** Whether the payment sheet is open. `askingForCode`: whether the dialog for the SMS code is. */
  const payment = ref(false)
  const askingForCode = ref(false)
  /** Whether the bank is processing a payment, or may be. */
  const zj_paying = ref(false)
  /** Whether the order has had a payment already. Then `renewPayment` must run before the next one. */
  let zj_can_renew = false
  let zj_sms_id: ParsedBankResult['id']

  // ---- The payment's status, as the bank reports it in any response ----

  /** The last status that the bank reported. */
  let lastStatus = ''
  /** The last status that was shown to the buyer. Polling shows only new ones, so he isn't asked for a code twice. */
  let shownStatus = ''

  /** Shows the status that the bank has reported. Returns whether the payment is over, so that polling can stop. */
  function showStatus(result: ParsedBankResult, state = paymentState(result)): boolean {
    const waited = zj_paying.value
    lastStatus = idAndStatus(result)
    if (state === 'unclear') return false
    memory.remove(trade.id_order)
    zj_paying.value = state === 'works'
    zj_can_renew ||= waited || !result.notFound
    const wantsCode = state === 'code' || state === 'lost'
    // While the buyer prepares another payment in the sheet, the failure of the last payment isn't shown. Once he types
    // his password, the dialog for the last payment's SMS code doesn't open either: he would go on typing there.
    if (payment.value && (state === 'failed' || (wantsCode && zj_pay_data.payPwd))) return true
    const isNew = waited || shownStatus !== lastStatus
    shownStatus = lastStatus
    if (wantsCode && isNew && result.paymentWay === '10') {
      if (state === 'lost') screen.showBanner(NETWORK_ERROR, 3)
      else if (screen.lastMessage?.mes === IF_LOST.textIfLost) screen.clearMessage(screen.lastMessage)
      zj_sms_id = result.id
      payment.value = false
      askingForCode.value = true
    } else if (state === 'works') payment.value = askingForCode.value = false
    else if (state === 'failed' && isNew) fail(result.message || '支付失败')
    else if (state === 'none' && waited) fail(FAILURE)
    else if (state === 'done') {
      closeStaleDialog(screen)
      screen.replace('/moduleIC/pages/goods/wait_ship_buyer', { id: trade.id_order })
    }
    return !wantsCode && state !== 'works'
  }
  function fail(words: string): void {
    askingForCode.value = false
    screen.showBanner(words)
  }

  const latest = useLatestOnly()
  const poll = usePoll(10_000, async () => {
    const queriedAt = Date.now()
    const result = parseBankResult(await latest(askPayment(trade.id_order)))
    if (!result?.answered && !result?.notFound) return false
    return showStatus(result, paymentState(result, memory.get(trade.id_order), queriedAt))
  })

  /** Sends a payment or its SMS code. `before`: the bank's status before the payment; undefined for an SMS code. */
  async function send<A extends ApiResponse>(
    sending: () => Promise<A | undefined>,
    before?: string,
  ): Promise<A | undefined> {
    screen.clearMessage(screen.lastMessage) // an earlier error no longer applies
    poll.stop()
    const id = trade.id_order
    const request = sending()
    void latest(request) // the response to an earlier status query is now ignored as outdated
    runningRequests.set(id, request)
    memory.save(id, { before })
    const response = await request
    runningRequests.delete(id)
    if (response) memory.remove(id) // without a response, e.g. at a page reload, the bank may still get the request
    if (response?.res === 's') shownStatus = '' // the next status is shown, even if it equals the last one
    return response
  }

  /**
   * Polls the payment's status and returns true if a payment or SMS code may still be on its way to the bank; otherwise
   * returns false. Polling is needed if another window sent the request, or this one before a page reload: its response
   * can't be received here.
   */
  function followSent(): boolean {
    const sent = memory.get(trade.id_order)
    if (!sent || !msStillInFlight(sent)) return false
    payment.value = askingForCode.value = false
    zj_paying.value = true
    poll.start()
    return true
  }

  /**
   * Polls the payment's status if a payment or SMS code was sent without a clear result. The request can still reach
   * the bank for 9 more seconds. `msStillInFlight` allows 20 seconds after sending, so the request is stored as if it
   * had been sent 11 seconds ago.
   */
  function pollAfterRequest(): void {
    memory.save(trade.id_order, memory.get(trade.id_order) ?? { before: '' }, Date.now() - 11_000)
    followSent()
  }

  /** Waits for a payment request that was sent by an earlier checkout screen of this order, which is closed now. */
  async function follow(request: Promise<ApiResponse | undefined>): Promise<void> {
    if (zj_paying.value) return
    zj_paying.value = true
    const response = await request
    await screen.wait(0) // lets `send` in the earlier checkout update `memory` first
    if (response?.res !== 'f') return pollAfterRequest()
    zj_paying.value = false
    screen.checkSuccess(response)
  }

  // ---- Paying ----

  const zj_pay_data = reactive({ paymentWay: '10', bindingTxSN: '', payPwd: '', xy_agree: false })
  const form = useForm(
    zj_pay_data,
    () => ({
      xy_agree: { missing: '请先阅读并勾选同意《用户交易须知' },
      bindingTxSN: { missing: zj_pay_data.paymentWay === '10' ? '请选择银行卡' : '' },
      payPwd: { missing: '支付密码为6位有效数字！', fits: SIX_DIGITS },
    }),
    { stopAtFirstError: true, showError: (words) => screen.showBanner(words) },
  )

  function open(newPayer: Payer): void {
    payer.value = newPayer
    const { cando_paykuaijie, cando_payyue, cards } = newPayer
    zj_pay_data.paymentWay = cando_paykuaijie && (cards.length || !cando_payyue) ? '10' : '00'
    zj_pay_data.payPwd = ''
    payment.value = true
  }

  async function renew(): Promise<boolean> {
    const response = await renewPayment(trade.id_order)
    if (!screen.checkSuccess(response)) return false
    if (!response.data) return (screen.showBanner(NETWORK_ERROR, 3), false)
    trade.id_order = String(response.data.id_order)
    zj_can_renew = false
    return true
  }

  const zj_sure_pay = form.handleSubmit(async () => {
    const { paymentWay, bindingTxSN, payPwd } = zj_pay_data
    const order = {
      paymentWay,
      ePaymentWay: '10',
      bankAccountType: payer.value?.bangka_gong ? '12' : '11',
      bankCardType: '10',
      bankID: '',
      bindingTxSN,
      bank_name: '',
      payPwd,
    }
    // `renew` can give the order a new number. Then `followSent` runs again, because a payment under the new number may
    // be on its way already.
    if (followSent() || (zj_can_renew && (!(await screen.ifStillHere(renew())) || followSent()))) return
    const response = await send(() => payOrder(trade.id_order, order), lastStatus)
    zj_pay_data.payPwd = '' // must be typed again for each payment
    if (!response) pollAfterRequest()
    // After a refusal, e.g. of the password, the sheet stays open. If a colleague has paid, `load` opens another
    // screen.
    if (!screen.checkSuccess(response, IF_LOST)) return void (response && trade.load())
    const result = parseBankResult(response)
    if (!result) return pollAfterRequest()
    if (!result.answered && result.status !== DONE) return screen.showBanner(result.message || '支付失败')
    payment.value = false
    if (!showStatus(result) && !askingForCode.value) pollAfterRequest()
  })

  const zj_pay_sms = useTapAction(async (smsCode: string) => {
    if (!SIX_DIGITS.test(smsCode)) return screen.showBanner('验证码为6位有效数字')
    const response = await send(() => confirmPayment(zj_sms_id, smsCode))
    if (!response) pollAfterRequest()
    if (!screen.checkSuccess(response, IF_LOST)) {
      if (!response) return
      askingForCode.value = true // opens the dialog again: the code from the text message is still valid
      return poll.start() // the code may have been accepted already: from another window, or by a lost request
    }
    const result = parseBankResult(response)
    if (result && paymentState(result) === 'failed') showStatus({ ...result, message: FAILURE })
    else pollAfterRequest()
  })

  return reactive({
    payer,
    payment,
    askingForCode,
    zj_paying,
    working: computed(() => zj_paying.value || zj_sure_pay.busy || zj_pay_sms.busy),
    zj_pay_data,
    form,
    open,
    zj_sure_pay,
    zj_pay_sms,
    /** Polls the status of this order's payment until it has ended or the bank reports that there is none. */
    zj_sure_check_do(): void {
      if (zj_sure_pay.busy || zj_pay_sms.busy) return
      const request = runningRequests.get(trade.id_order)
      if (request) void follow(request)
      else if (!followSent()) poll.start()
    },
  })
}
export type Payment = ReturnType<typeof usePayment>
