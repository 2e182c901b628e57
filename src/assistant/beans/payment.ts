import { ref } from 'vue'
import { wechat } from '../../platform/wechat'
import { during } from '../../shell/loading'
import type { Screen } from '../../shell/navigation'
import { tell } from '../../shell/over'
import { aiServer } from '../../shell/server'
import { type Prepay, wechatOrder } from '../../wallet/payments'
import { recordsOf } from '../chat/read'
import { type BeanPlan, yuan } from './beans'

/** A payment is under way; no second one starts beside it. */
export const paying = ref(false)

/** The plans of one type. Nothing when the service did not answer. */
export async function getPaymentSetMeals(type: 0 | 1): Promise<BeanPlan[] | undefined> {
  const answer = await aiServer.get<BeanPlan[]>('/payment/set/meals')
  return answer && recordsOf(answer.data).filter((plan) => plan.type === type)
}

/** Buys a plan through WeChat Pay. Whether it has been paid; what there is to say about a failure has been said. */
export async function wechatPay(screen: Screen, plan: BeanPlan | undefined): Promise<boolean> {
  if (paying.value) return false
  paying.value = true
  const paid = await pay(screen, plan)
  paying.value = false
  return paid
}

/** Between the requests WeChat asks the user; during them he must see that something happens. */
const wait = <T>(work: Promise<T>): Promise<T> => during('加载中', work)

/** In a dialog: money is at stake, and a word in passing is easily missed. */
const say = (text: string) => tell(text, '')

async function pay(screen: Screen, plan: BeanPlan | undefined): Promise<boolean> {
  const payment = await wait(aiServer.post<{ id: string }>('/payment/create', { paySetMealId: plan?.id }))
  if (!screen.took(payment, { say })) return false
  const out_trade_no = payment.data?.id

  try {
    await wechat.signIn()
    const order = { out_trade_no, body: 'AI充值', total_fee: yuan(plan?.money) }
    const prepay = await wait(aiServer.post<Prepay>('/wechat/pay/getapp', order))
    if (!screen.took(prepay, { say })) return false
    await wechat.pay(wechatOrder(prepay.data!))
  } catch {
    void say('支付失败')
    return false
  }

  const query = { type: 'APP', out_trade_no }
  const result = await wait(aiServer.get<{ state: number }>('/wechat/pay/query/serv', query))
  if (!screen.took(result, { say, lost: '刷新数据失败' })) return false
  const paid = Number(result.data?.state) === 3
  if (!paid) void say('支付结果确认中，请勿重复支付，稍后可在“我的Kalvo豆”中查看') // WeChat has taken the money
  return paid
}
