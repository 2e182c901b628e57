import { ref } from 'vue'
import { wechat } from '../../platform/wechat'
import { during } from '../../shell/loading'
import { ask } from '../../shell/over'
import { aiServer, listOf } from '../../shell/server'
import { type BeanPlan, yuan } from './beans'

interface Prepay {
  appid: string
  nonce_str: string
  mch_id: string
  prepay_id: string
  time: number | string
  sign: string
}

/** A payment is under way; no second one starts beside it. */
export const paying = ref(false)

/** The plans of one type. Nothing when the service did not answer. */
export async function getPaymentSetMeals(type: 0 | 1): Promise<BeanPlan[] | undefined> {
  const answer = await aiServer.get<BeanPlan[]>('/payment/set/meals')
  return answer && listOf(answer.data).filter((plan) => plan.type === type)
}

/** Buys a plan through WeChat Pay. Whether it has been paid; what there is to say about a failure has been said. */
export async function wechatPay(plan: BeanPlan | undefined): Promise<boolean> {
  if (paying.value) return false
  paying.value = true
  const paid = await pay(plan)
  paying.value = false
  return paid
}

/** Between the requests WeChat asks the user; during them he must see that something happens. */
const wait = <T>(work: Promise<T>): Promise<T> => during('加载中', work)

async function pay(plan: BeanPlan | undefined): Promise<boolean> {
  const payment = await wait(aiServer.post<{ id: string }>('/payment/create', { paySetMealId: plan?.id }))
  if (payment?.res !== 's') return false
  const out_trade_no = payment.data?.id

  const known = await wechat.signIn().catch(() => undefined)
  if (!known) return false

  const order = { out_trade_no, body: 'AI充值', total_fee: yuan(plan?.money) }
  const prepay = await wait(aiServer.post<Prepay>('/wechat/pay/getapp', order))
  if (prepay?.res === 'f') return refuse(prepay.msg ?? '')
  if (prepay?.res !== 's' || !prepay.data) return false

  const { appid, nonce_str, mch_id, prepay_id, time, sign } = prepay.data
  try {
    await wechat.pay({
      appid,
      noncestr: nonce_str,
      package: 'Sign=WXPay',
      partnerid: mch_id,
      prepayid: prepay_id,
      timestamp: time,
      sign,
    })
  } catch {
    return refuse('支付失败')
  }

  const query = { type: 'APP', out_trade_no }
  const result = await wait(aiServer.get<{ state: number }>('/wechat/pay/query/serv', query))
  if (!result) return refuse('刷新数据失败')
  return result.res === 's' && Number(result.data?.state) === 3
}

async function refuse(text: string): Promise<false> {
  await ask({ title: '', text, cancel: false })
  return false
}
