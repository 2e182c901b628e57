import { computed, reactive, ref, shallowRef } from 'vue'
import { meaningOf, type Sent, textOf } from '../../common/bank/meaning'
import { bankResult, DONE, type Outcome } from '../../common/bank/result'
import { useForm } from '../../common/form'
import { stillComes } from '../../shell/changes'
import { useLatest, useOnce, usePoll } from '../../shell/guards'
import { useScreen } from '../../shell/navigation'
import { remembered } from '../../shell/remembered'
import type { Answer } from '../../shell/server'
import { LOST } from '../../shell/speaking'
import { endQuestion, type LoadedTrade } from '../../trade/order/order'
import { askPayment, confirmPayment, payOrder, renewPayment } from '../api'
import type { Payer } from './payer'

const SIX = /^\d{6}$/
const FAILURE = '支付失败，请重新发起支付'
const UNHEARD = { lost: '网络出错，正在查询支付结果' }

/**
 * What is on its way to the bank, by the order that it pays. The bank knows nothing of it yet: who leaves the checkout and
 * comes back would be asked to pay once more.
 */
const underWay = new Map<string, Promise<Answer | undefined>>()

/**
 * Pays an order: from the balance, or by a card with the code that its bank sends. From the tap until the bank has told
 * how it ended, `working` keeps everything else from the order. An answer that got lost may stand for money that has
 * moved, so the bank is asked about it, and nothing is paid again before it has answered.
 */
export function usePayment(trade: LoadedTrade) {
  const screen = useScreen()
  /** What has no answer yet, also of pages that have gone and of other windows. */
  const memory = remembered<Omit<Sent, 'since'>>('order payment', () => true)

  const payer = shallowRef<Payer>()
  /** The payment sheet, and the one for the code, are open. */
  const payment = ref(false)
  const asking = ref(false)
  /** The bank is at work on a payment, or may be. */
  const zj_paying = ref(false)
  /** The last payment has failed or waits for its code: the next one needs a new start. */
  let zj_can_renew = false
  let zj_sms_id: Outcome['id']

  // ---- What the bank says, whichever answer brings it ----

  /** Its last word. */
  let said = ''
  /** The last one that was told: of each payment, its code is asked for and its end is told once. */
  let heard = ''

  /** Draws what the bank's word means, and tells whether it is over. */
  function hear(word: Outcome, means = meaningOf(word)): boolean {
    const waited = zj_paying.value
    said = textOf(word)
    if (means === 'unclear') return false
    memory.forget(trade.id_order)
    zj_paying.value = means === 'works'
    zj_can_renew ||= waited || !word.none
    const wantsCode = means === 'code' || means === 'lost'
    // The buyer prepares the next payment already. Who is typing his password would type on into the code.
    if (payment.value && (means === 'failed' || (wantsCode && zj_pay_data.payPwd))) return true
    const news = waited || heard !== said
    heard = said
    if (wantsCode && news && word.paymentWay === '10') {
      if (means === 'lost') screen.banner(LOST, 3)
      else if (screen.told?.mes === UNHEARD.lost) screen.unsay(screen.told)
      zj_sms_id = word.id
      payment.value = false
      asking.value = true
    } else if (means === 'works') payment.value = asking.value = false
    else if (means === 'failed' && news) fail(word.message || '支付失败')
    else if (means === 'none' && waited) fail(FAILURE)
    else if (means === 'done') {
      endQuestion(screen)
      screen.replace('/moduleIC/pages/goods/wait_ship_buyer', { id: trade.id_order })
    }
    return !wantsCode && means !== 'works'
  }
  function fail(words: string): void {
    asking.value = false
    screen.banner(words)
  }

  const latest = useLatest()
  const poll = usePoll(10_000, async () => {
    const asked = Date.now()
    const word = bankResult(await latest(askPayment(trade.id_order)))
    if (!word?.answered && !word?.none) return false
    return hear(word, meaningOf(word, memory.get(trade.id_order), asked))
  })

  /** `before`: see `Sent`. */
  async function send<A extends Answer>(
    sending: () => Promise<A | undefined>,
    before?: string,
  ): Promise<A | undefined> {
    screen.unsay(screen.told) // what was wrong before is no longer
    poll.stop()
    const id = trade.id_order
    const going = sending()
    void latest(going) // what the bank was asked before that is out of date
    underWay.set(id, going)
    memory.keep(id, { before })
    const answer = await going
    underWay.delete(id)
    if (answer) memory.forget(id) // the end of the page ends it without one
    if (answer?.res === 's') heard = '' // whatever comes now is news
    return answer
  }

  /** Waits for the bank's word about what has been sent, perhaps by another page, which can't be asked. */
  function followSent(): boolean {
    const sent = memory.get(trade.id_order)
    if (!sent || !stillComes(sent)) return false
    payment.value = asking.value = false
    zj_paying.value = true
    poll.start()
    return true
  }

  /**
   * The same once that has been answered or its line has broken: the bank knows of it within some seconds, or never will. So
   * it counts as sent eleven seconds ago.
   */
  function wait(): void {
    memory.keep(trade.id_order, memory.get(trade.id_order) ?? { before: '' }, Date.now() - 11_000)
    followSent()
  }

  /** Waits for what an earlier checkout of this order has sent. */
  async function follow(going: Promise<Answer | undefined>): Promise<void> {
    if (zj_paying.value) return
    zj_paying.value = true
    const answer = await going
    await screen.wait(0) // the page that has gone hears it first, and forgets it
    if (answer?.res !== 'f') return wait()
    zj_paying.value = false
    screen.took(answer)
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
    { firstOnly: true, tell: (words) => screen.banner(words) },
  )

  function open(who: Payer): void {
    payer.value = who
    const { cando_paykuaijie, cando_payyue, cards } = who
    zj_pay_data.paymentWay = cando_paykuaijie && (cards.length || !cando_payyue) ? '10' : '00'
    zj_pay_data.payPwd = ''
    payment.value = true
  }

  async function renew(): Promise<boolean> {
    const answer = await renewPayment(trade.id_order)
    if (!screen.took(answer)) return false
    if (!answer.data) return (screen.banner(LOST, 3), false)
    trade.id_order = String(answer.data.id_order)
    zj_can_renew = false
    return true
  }

  const zj_sure_pay = form.send(async () => {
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
    if (followSent() || (zj_can_renew && (!(await screen.here(renew())) || followSent()))) return
    const answer = await send(() => payOrder(trade.id_order, order), said)
    zj_pay_data.payPwd = '' // it is typed anew for each payment
    if (!answer) wait()
    // A colleague may have paid it: then its own screen comes. After a wrong password the sheet stays.
    if (!screen.took(answer, UNHEARD)) return void (answer && trade.load())
    const result = bankResult(answer)
    if (!result) return wait()
    if (!result.answered && result.status !== DONE) return screen.banner(result.message || '支付失败')
    payment.value = false
    if (!hear(result) && !asking.value) wait()
  })

  const zj_pay_sms = useOnce(async (smsCode: string) => {
    if (!SIX.test(smsCode)) return screen.banner('验证码为6位有效数字')
    const answer = await send(() => confirmPayment(zj_sms_id, smsCode))
    if (!answer) wait()
    if (!screen.took(answer, UNHEARD)) {
      if (!answer) return
      asking.value = true // the right one is still good
      return poll.start() // unless it has been given already: in another window, or on a line that broke
    }
    const result = bankResult(answer)
    if (result && meaningOf(result) === 'failed') hear({ ...result, message: FAILURE })
    else wait()
  })

  return reactive({
    payer,
    payment,
    asking,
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
