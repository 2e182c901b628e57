import { useLatest } from '../../shell/guards'
import { useScreen } from '../../shell/navigation'
import { server } from '../../shell/server'
import { askPayment, isPaid, type PaymentRecord } from '../../wallet/payments'
import { useWechatPay } from '../../wallet/wechat_pay'
import { useStoreOpening } from '../opening/opening'
import { DEPOSIT, type Fee, type FeePayment, membershipOf } from '../opening/packages'

/** What a receipt needs to know of a payment. */
export interface Paid {
  id: number | string
  id_use?: number | string
}

/** What WeChat calls a deposit. */
const DEPOSITS = { storePackage: 'IC保证金', storeDeposit: '保证金充值费用' }

/**
 * Pays a store's membership or its deposit. A payment whose receipt nobody has seen yet comes first: the app may have
 * been closed while the money went out. Nothing is given when nothing has been paid; why has been said.
 */
export function useStorePayment(sale: keyof typeof DEPOSITS) {
  const screen = useScreen()
  const latest = useLatest()
  const pay = useWechatPay()
  const { companyOf, ensureStore } = useStoreOpening()

  return async ({ id, price }: Pick<Fee, 'id' | 'price'>): Promise<Paid | undefined> => {
    const company = await latest(companyOf())
    if (!company) return undefined
    const last = await latest(server.get<PaymentRecord | null>(`/anon/icshop/last/panyment/${company.company_id}`))
    if (!screen.took(last)) return undefined
    if (last.data && !hasExpired(last.data)) {
      const { id_payment, id_use } = last.data
      const answer = await latest(askPayment(sale, id_payment))
      if (!screen.took(answer)) return undefined
      if (isPaid(answer.data)) return { id: id_payment, id_use }
      if (answer.data) return void screen.banner('上一笔支付正在处理中，请稍后再试')
    }

    if (sale === 'storePackage' && !(await latest(ensureStore()))) return undefined
    const made = await latest(server.get<FeePayment>(`/icshop/create/payment/${id}`))
    if (!screen.took(made)) return undefined
    if (!made.data) return void screen.banner('创建支付失败，请重新点击支付')
    const { id_payment: id_ref, id_use } = made.data
    const body = (record: PaymentRecord) => nameOf(sale, id_use ?? record.id_use)
    const paid = await pay(sale, { id_ref, price, body })
    return paid === undefined ? undefined : { id: paid, id_use }
  }
}

const hasExpired = ({ ltm_pay, ltm_expire }: PaymentRecord): boolean => !!ltm_pay && Number(ltm_expire) < Date.now()

const nameOf = (sale: keyof typeof DEPOSITS, id_use: number | string | undefined): string =>
  Number(id_use) === DEPOSIT ? DEPOSITS[sale] : (membershipOf(id_use)?.fee ?? '')
