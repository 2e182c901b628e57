import { $counter } from '../../common/money'

/** A package of beans (the assistant's currency) for sale. `type` 0: regular, 1: offered only for a first top-up. */
export interface BeanPlan {
  id: string
  type: number
  balance: number
  /** The price in 1/1,000 yuan. `money` has this unit in all records of this file. */
  money?: number
}

export interface BeanEntry {
  id: number | string
  /** 1: beans bought, 2: beans used. */
  type: number
  /** 0: no invoice, 1: invoice requested, 2: invoice issued. */
  taxState: number
  remark: string
  createTime: number
  balance: number
  money?: number
}

export interface BeanInvoice {
  companyName: string
  /** 1: the invoice is issued to a company, 2: to a person. */
  type: number
  taxNo: string
  money?: number
  tel: string
  addr: string
  createTime: number
}

/** Returns an empty request for an invoice. The service expects all fields, even those that the form doesn't have. */
export const newInvoice = (balanceLogId: string) => ({
  /** Id of the purchase that the invoice is for, from the log of bought and used beans. */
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

/** Converts an amount from the AI service (1/1,000 yuan) to yuan. */
export const milliToYuan = (money?: number): number => $counter.numToFixed(money, 1_000, 2)

/** Returns how many questions this many beans pay for, at 8 beans each. Some agents may have other prices. */
export const beansToQuestions = (balance: number): number => Math.floor(balance / 8)
