import { $counter } from '../../common/money'
import { aiServer } from '../../shell/server'
import { recordsOf } from '../chat/read'

/** Beans that can be bought together. 0: at any time; 1: the offer for a first top-up. */
export interface BeanPlan {
  id: string
  type: number
  balance: number
  /** In 1/1,000 yuan, as everywhere in these records. */
  money?: number
}

export interface BeanEntry {
  id: number | string
  /** 1 bought, 2 used. */
  type: number
  /** 0 no invoice, 1 on its way, 2 made out. */
  taxState: number
  remark: string
  createTime: number
  balance: number
  money?: number
}

export interface BeanInvoice {
  companyName: string
  /** 1 a company, 2 a person. */
  type: number
  taxNo: string
  money?: number
  tel: string
  addr: string
  createTime: number
}

/** An amount of the AI service in yuan. */
export const yuan = (money?: number): number => $counter.numToFixed(money, 1_000, 2)

/** How many questions beans are worth where no agent has been chosen. */
export const questions = (balance: number): number => Math.floor(balance / 8)

/** The plans of one type. Nothing when the service did not answer. */
export async function getPaymentSetMeals(type: 0 | 1): Promise<BeanPlan[] | undefined> {
  const answer = await aiServer.get<BeanPlan[]>('/payment/set/meals')
  return answer && answer.res !== 'f' ? recordsOf(answer.data).filter((plan) => plan.type === type) : undefined
}
