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
 * the result; meanwhile the screen disables all other actions on the order. If a response is lost, the order may have
 * been paid: the app asks the bank, and the buyer can't pay again before the bank has answered.
 */
export function usePayment(trade: LoadedTrade) {
  const screen = useScreen()
  /**
   * Payments and SMS codes that were sent but have no response yet. Stored on the device, so that other windows and a
   * reloaded page know of them.
   */
  const memory = userStorage<Omit<SentToBank, 'since'>>('order payment', () => true)

  const payer = shallowRef<Payer>()
  /** Whether the payment sheet is open. */
  const payment = ref(false)
  /** Whether the dialog for the SMS code is open. */
  const askingForCode = ref(false)
  /** Whether the bank is processing a payment, or may be processing one whose response was lost. */
  const zj_paying = ref(false)
  /** Whether the order has had a payment already. If so, `renewPayment` must be called before the next payment. */
  let zj_can_renew = false
  let zj_sms_id: ParsedBankResult['id']

  // ---- The payment's status, as the bank reports it in any response ----

  /** Id and status of the payment that the bank reported last, as text from `idAndStatus`. */
  let lastStatus = ''
  /**
   * Id and status that were last shown to the buyer. Polling doesn't show the same status again, so that he isn't asked
   * for one SMS code twice.
   */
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
    // If the payment sheet is open, the buyer is preparing another payment, so the failure of the last one isn't shown.
    // If he has begun to type his password there, the dialog for the last payment's SMS code doesn't open either: he
    // would type the rest of the password into it.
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

  /**
   * Sends a payment or its SMS code. `before`: the status that the bank reported before the payment; undefined for an
   * SMS code.
   */
  async function send<A extends ApiResponse>(
    sending: () => Promise<A | undefined>,
    before?: string,
  ): Promise<A | undefined> {
    screen.clearMessage(screen.lastMessage) // an earlier error no longer applies
    poll.stop()
    const id = trade.id_order
    const request = sending()
    void latest(request) // if a status query is still running, its response is now ignored as outdated
    runningRequests.set(id, request)
    memory.save(id, { before })
    const response = await request
    runningRequests.delete(id)
    // If there is no response, the entry stays, because the bank may still get the request.
    if (response) memory.remove(id)
    if (response?.res === 's') shownStatus = '' // the next status is shown, even if it equals the last one
    return response
  }

  /**
   * If a payment or SMS code may still be on its way to the bank, polls the payment's status and returns true;
   * otherwise returns false. Polling is needed if another window sent the request, or this window before a page reload:
   * the response can't be received here.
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
   * Polls the payment's status after a payment or SMS code without a clear result. The request can still reach the bank
   * for 9 more seconds. `msStillInFlight` counts 20 seconds from the stored time of sending, so that time is set to 11
   * seconds ago.
   */
  function pollAfterRequest(): void {
    memory.save(trade.id_order, memory.get(trade.id_order) ?? { before: '' }, Date.now() - 11_000)
    followSent()
  }

  /**
   * Waits for the response to a payment or SMS code that the buyer sent from an earlier checkout screen of this order,
   * before he left that screen.
   */
  async function follow(request: Promise<ApiResponse | undefined>): Promise<void> {
    if (zj_paying.value) return
    zj_paying.value = true
    const response = await request
    await screen.wait(0) // lets `send` in the earlier checkout screen update `memory` first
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
    // `renew` can give the order a new number. `followSent` is then called again, because another window may already
    // have sent a payment for the new number.
    if (followSent() || (zj_can_renew && (!(await screen.ifStillHere(renew())) || followSent()))) return
    const response = await send(() => payOrder(trade.id_order, order), lastStatus)
    zj_pay_data.payPwd = '' // must be typed again for each payment
    if (!response) pollAfterRequest()
    // If the server refuses the payment, e.g. because of a wrong password, the sheet stays open. The order is reloaded:
    // if a colleague has already paid it, the next screen opens.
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
      return poll.start() // polls, because another window or a lost request may already have sent the code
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
