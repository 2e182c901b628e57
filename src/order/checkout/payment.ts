import { computed, reactive, ref, shallowRef } from 'vue'
import {
  bankResult,
  CLOSED,
  CREATED,
  DONE,
  FAILED,
  type Outcome,
  PROCESSING,
  WANTS_CODE,
} from '../../common/bank/result'
import { useForm } from '../../common/form'
import { stillComes } from '../../shell/changes'
import { useOnce, usePoll } from '../../shell/guards'
import { useScreen } from '../../shell/navigation'
import { remembered } from '../../shell/remembered'
import type { Answer } from '../../shell/server'
import { LOST } from '../../shell/speaking'
import { endQuestion, type LoadedTrade } from '../../trade/order/order'
import { askPayment, confirmPayment, payOrder, renewPayment } from '../api'
import type { Payer } from './payer'

const SIX = /^\d{6}$/
/** Without money. */
const hasEnded = ({ status }: Pick<Outcome, 'status'>) => status === FAILED || status === CLOSED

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
  /** What is under way for pages that have gone, and for other windows. */
  const memory = remembered<{ before: string }>('order payment', () => true)

  const payer = shallowRef<Payer>()
  /** The payment sheet, and the one for the code, are open. */
  const payment = ref(false)
  const asking = ref(false)
  /** The bank is at work on a payment. */
  const zj_paying = ref(false)
  /** The last payment has failed or waits for its code: the next one needs a new start. */
  let zj_can_renew = false
  let zj_sms_id: Outcome['id']
  /** The payment whose code he hasn't given: he has begun another one. */
  let forgone: Outcome['id']

  // ---- What the bank says, whichever answer brings it ----

  /** Of each payment, its code is asked for and its end is told once. */
  let heard = ''
  /** What it said last; and what it had said before something went out that has no answer: that is no word about this. */
  let said = ''
  let before = ''
  /** Counts what is sent to the bank: what it was asked before that is out of date. */
  let sent = 0

  /** Whether it is over. */
  function hear({ status, id, message, paymentWay }: Outcome): boolean {
    memory.forget(trade.id_order)
    said = `${id} ${status}`
    const news = heard !== (heard = said)
    if (status !== CREATED) zj_paying.value = status === PROCESSING // the bank hasn't begun yet
    if (status === DONE) {
      endQuestion(screen)
      screen.replace('/moduleIC/pages/goods/wait_ship_buyer', { id: trade.id_order })
      return true
    }
    if (hasEnded({ status })) {
      if (news) fail(message || '支付失败')
      return true
    }
    if (status === PROCESSING) payment.value = asking.value = false
    if (status === WANTS_CODE && paymentWay === '10') {
      zj_can_renew = true
      if (!news) return false
      // What it had said before: the code has never arrived.
      if (said === before) screen.banner(LOST, 3)
      else if (screen.told?.mes === UNHEARD.lost) screen.unsay(screen.told)
      zj_sms_id = id
      payment.value = false
      asking.value = true
    }
    return false
  }

  /** The bank knows of no payment. One whose answer got lost may still be on its way there. */
  function hearNothing(): boolean {
    if (zj_paying.value && canCome) return false
    if (zj_paying.value) fail('支付失败，请重新发起支付')
    zj_paying.value = false
    return true
  }
  let canCome = false
  let late = () => {}

  function fail(words: string): void {
    memory.forget(trade.id_order)
    zj_can_renew = true
    payment.value = asking.value = false
    screen.banner(words)
  }

  const poll = usePoll(10_000, async () => {
    const turn = sent
    const answer = await askPayment(trade.id_order)
    if (turn !== sent) return true // it has been started anew since
    const result = bankResult(answer)
    if (result?.none) return hearNothing()
    if (!result?.answered) return false
    said = `${result.id} ${result.status}`
    const isPast = hasEnded(result) || result.id === forgone
    if (said === before && (canCome || isPast)) return hearNothing()
    // The buyer prepares the next payment already. Who is typing his password would type on into the code.
    const outdated = hasEnded(result) || (result.status === WANTS_CODE && !!zj_pay_data.payPwd)
    if (payment.value && outdated) return (zj_can_renew = true)
    return hear(result)
  })

  /** The bank has something to do, or may have: so long it can take until it knows of that. */
  function wait(ms = 5_000): void {
    payment.value = asking.value = false
    zj_paying.value = canCome = true
    late()
    late = screen.after(ms, () => (canCome = false))
    poll.start()
  }
  const UNHEARD = { lost: '网络出错，正在查询支付结果' }

  async function send<A extends Answer>(sending: () => Promise<A | undefined>): Promise<A | undefined> {
    screen.unsay(screen.told) // what was wrong before is no longer
    poll.stop()
    sent++
    const id = trade.id_order
    const going = sending()
    underWay.set(id, going)
    memory.keep(id, { before: (before = said) })
    const answer = await going
    underWay.delete(id)
    if (answer) {
      memory.forget(id) // the end of the page ends it without one
      before = ''
    }
    sent++
    if (answer?.res !== 'f') heard = '' // a refusal changes nothing of what he knows
    return answer
  }

  /** Waits for what an earlier checkout of this order has sent. */
  async function follow(going: Promise<Answer | undefined>): Promise<void> {
    if (zj_paying.value) return
    zj_paying.value = true
    const answer = await going
    if (answer?.res !== 'f') return wait()
    zj_paying.value = false
    screen.took(answer)
  }

  /** The same for another page, which can't be asked. */
  function followOther(): boolean {
    const sent = memory.get(trade.id_order)
    const left = sent ? stillComes(sent) : 0
    if (!left) return false
    before = sent!.before
    wait(left)
    return true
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
    const payment = {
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
    if (followOther() || (zj_can_renew && (!(await screen.here(renew())) || followOther()))) return
    forgone = zj_sms_id
    const answer = await send(() => payOrder(trade.id_order, payment))
    zj_pay_data.payPwd = '' // it is typed anew for each payment
    if (!answer) wait()
    // A colleague may have paid it: then its own screen comes. After a wrong password the sheet stays.
    if (!screen.took(answer, UNHEARD)) return void (answer && trade.load())
    const result = bankResult(answer)
    if (!result) return wait()
    if (!result.answered && result.status !== DONE) return screen.banner(result.message || '支付失败')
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
    if (result && hasEnded(result)) hear({ ...result, message: '支付失败，请重新发起支付' })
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
      else if (!followOther()) poll.start()
    },
  })
}
export type Payment = ReturnType<typeof usePayment>
