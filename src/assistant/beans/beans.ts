import { $counter } from '../../common/money'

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

/** An invoice as it is asked for. The service wants every field, also those that nobody is asked for. */
export const newInvoice = (balanceLogId: string) => ({
  /** The entry of the top-up. */
  balanceLogId,
  type: 1,
  companyName: '',
  taxNo: '',
  content: '服务费',
  tel: '',
  province: '',
  city: '',
  division: '',
  addr: '',
  bankName: '',
  bankAccount: '',
  name: '',
  phone: '',
  email: '',
})
export type NewInvoice = ReturnType<typeof newInvoice>

/** An amount of the AI service in yuan. */
export const milliToYuan = (money?: number): number => $counter.numToFixed(money, 1_000, 2)

/** How many questions beans are worth where no agent has been chosen. */
export const beansToQuestions = (balance: number): number => Math.floor(balance / 8)
