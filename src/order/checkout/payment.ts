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

const SIX = /^\d{6}$/
const FAILURE = '支付失败，请重新发起支付'
const UNHEARD = { textIfLost: '网络出错，正在查询支付结果' }

/**
 * What is on its way to the bank, by the order that it pays. The bank knows nothing of it yet: who leaves the checkout and
 * comes back would be asked to pay once more.
 */
const underWay = new Map<string, Promise<ApiResponse | undefined>>()

/**
 * Pays an order: from the balance, or by a card with the code that its bank sends. From the tap until the bank has told
 * how it ended, `working` keeps everything else from the order. An answer that got lost may stand for money that has
 * moved, so the bank is asked about it, and nothing is paid again before it has answered.
 */
export function usePayment(trade: LoadedTrade) {
  const screen = useScreen()
  /** What has no answer yet, also of pages that have gone and of other windows. */
  const memory = userStorage<Omit<SentToBank, 'since'>>('order payment', () => true)

  const payer = shallowRef<Payer>()
  /** The payment sheet, and the one for the code, are open. */
  const payment = ref(false)
  const askingForCode = ref(false)
  /** The bank is at work on a payment, or may be. */
  const zj_paying = ref(false)
  /** The last payment has failed or waits for its code: the next one needs a new start. */
  let zj_can_renew = false
  let zj_sms_id: ParsedBankResult['id']

  // ---- What the bank says, whichever answer brings it ----

  /** Its last word. */
  let said = ''
  /** The last one that was told: of each payment, its code is asked for and its end is told once. */
  let heard = ''

  /** Draws what the bank's word means, and tells whether it is over. */
  function hear(word: ParsedBankResult, means = paymentState(word)): boolean {
    const waited = zj_paying.value
    said = idAndStatus(word)
    if (means === 'unclear') return false
    memory.remove(trade.id_order)
    zj_paying.value = means === 'works'
    zj_can_renew ||= waited || !word.notFound
    const wantsCode = means === 'code' || means === 'lost'
    // The buyer prepares the next payment already. Who is typing his password would type on into the code.
    if (payment.value && (means === 'failed' || (wantsCode && zj_pay_data.payPwd))) return true
    const news = waited || heard !== said
    heard = said
    if (wantsCode && news && word.paymentWay === '10') {
      if (means === 'lost') screen.showBanner(NETWORK_ERROR, 3)
      else if (screen.lastMessage?.mes === UNHEARD.textIfLost) screen.clearMessage(screen.lastMessage)
      zj_sms_id = word.id
      payment.value = false
      askingForCode.value = true
    } else if (means === 'works') payment.value = askingForCode.value = false
    else if (means === 'failed' && news) fail(word.message || '支付失败')
    else if (means === 'none' && waited) fail(FAILURE)
    else if (means === 'done') {
      closeStaleDialog(screen)
      screen.replace('/moduleIC/pages/goods/wait_ship_buyer', { id: trade.id_order })
    }
    return !wantsCode && means !== 'works'
  }
  function fail(words: string): void {
    askingForCode.value = false
    screen.showBanner(words)
  }

  const latest = useLatestOnly()
  const poll = usePoll(10_000, async () => {
    const asked = Date.now()
    const word = parseBankResult(await latest(askPayment(trade.id_order)))
    if (!word?.answered && !word?.notFound) return false
    return hear(word, paymentState(word, memory.get(trade.id_order), asked))
  })

  /** `before`: see `SentToBank`. */
  async function send<A extends ApiResponse>(
    sending: () => Promise<A | undefined>,
    before?: string,
  ): Promise<A | undefined> {
    screen.clearMessage(screen.lastMessage) // what was wrong before is no longer
    poll.stop()
    const id = trade.id_order
    const going = sending()
    void latest(going) // what the bank was asked before that is out of date
    underWay.set(id, going)
    memory.save(id, { before })
    const response = await going
    underWay.delete(id)
    if (response) memory.remove(id) // the end of the page ends it without one
    if (response?.res === 's') heard = '' // whatever comes now is news
    return response
  }

  /** Waits for the bank's word about what has been sent, perhaps by another page, which can't be asked. */
  function followSent(): boolean {
    const sent = memory.get(trade.id_order)
    if (!sent || !msStillInFlight(sent)) return false
    payment.value = askingForCode.value = false
    zj_paying.value = true
    poll.start()
    return true
  }

  /**
   * The same once that has been answered or its line has broken: the bank knows of it within some seconds, or never will. So
   * it counts as sent eleven seconds ago.
   */
  function wait(): void {
    memory.save(trade.id_order, memory.get(trade.id_order) ?? { before: '' }, Date.now() - 11_000)
    followSent()
  }

  /** Waits for what an earlier checkout of this order has sent. */
  async function follow(going: Promise<ApiResponse | undefined>): Promise<void> {
    if (zj_paying.value) return
    zj_paying.value = true
    const response = await going
    await screen.wait(0) // the page that has gone hears it first, and forgets it
    if (response?.res !== 'f') return wait()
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
      payPwd: { missing: '支付密码为6位有效数字！', fits: SIX },
    }),
    { stopAtFirstError: true, showError: (words) => screen.showBanner(words) },
  )

  function open(who: Payer): void {
    payer.value = who
    const { cando_paykuaijie, cando_payyue, cards } = who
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
    // A renewed order can have another number, and a payment under way there.
    if (followSent() || (zj_can_renew && (!(await screen.ifStillHere(renew())) || followSent()))) return
    const response = await send(() => payOrder(trade.id_order, order), said)
    zj_pay_data.payPwd = '' // it is typed anew for each payment
    if (!response) wait()
    // A colleague may have paid it: then its own screen comes. After a wrong password the sheet stays.
    if (!screen.checkSuccess(response, UNHEARD)) return void (response && trade.load())
    const result = parseBankResult(response)
    if (!result) return wait()
    if (!result.answered && result.status !== DONE) return screen.showBanner(result.message || '支付失败')
    payment.value = false
    if (!hear(result) && !askingForCode.value) wait()
  })

  const zj_pay_sms = useTapAction(async (smsCode: string) => {
    if (!SIX.test(smsCode)) return screen.showBanner('验证码为6位有效数字')
    const response = await send(() => confirmPayment(zj_sms_id, smsCode))
    if (!response) wait()
    if (!screen.checkSuccess(response, UNHEARD)) {
      if (!response) return
      askingForCode.value = true // the right one is still good
      return poll.start() // unless it has been given already: in another window, or on a line that broke
    }
    const result = parseBankResult(response)
    if (result && paymentState(result) === 'failed') hear({ ...result, message: FAILURE })
    else wait()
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
    /** Asks how a payment of this order stands, until there is none or it has ended. */
    zj_sure_check_do(): void {
      if (zj_sure_pay.busy || zj_pay_sms.busy) return
      const going = underWay.get(trade.id_order)
      if (going) void follow(going)
      else if (!followSent()) poll.start()
    },
  })
}
export type Payment = ReturnType<typeof usePayment>
