import { useScreen } from '../../shell/navigation'
import {
  askLastStorePayment,
  askPayment,
  isPaid,
  NONE,
  type Ordered,
  orderStoreFee,
  type PaymentRecord,
} from '../../trade/payment/api'
import { useWechatPay } from '../../trade/payment/wechat_pay'
import { useStoreOpening } from '../opening/opening'
import { DEPOSIT, type Fee, membershipOf } from '../opening/packages'

/** What WeChat calls a deposit. */
const DEPOSITS = { storePackage: 'IC保证金', storeDeposit: '保证金充值费用' }

/** Pays a store's membership or its deposit, and then goes on. When it has not been paid, why has been said. */
export function useStorePayment(sale: keyof typeof DEPOSITS, goOn: (payment: PaymentRecord) => unknown) {
  const screen = useScreen()
  const pay = useWechatPay(goOn)
  const { companyOf, ensureStore } = useStoreOpening()

  /** A payment whose receipt nobody has seen yet comes first: it may have been made on another device. */
  async function order(fee: Fee['id'], anew: boolean): Promise<Ordered | undefined> {
    const company = await companyOf()
    if (!company) return undefined
    const last = await screen.here(askLastStorePayment(company.company_id))
    if (!screen.took(last)) return undefined
    if (last.data && !hasExpired(last.data)) {
      const answer = await screen.here(askPayment(sale, last.data.id_payment))
      if (!screen.took(answer)) return undefined
      if (isPaid(answer.data)) return { id_ref: fee, ...last.data, ...answer.data }
      if (answer.data && !anew) return void screen.banner('上一笔支付正在处理中，请稍后再试')
    }

    if (sale === 'storePackage' && !(await screen.here(ensureStore()))) return undefined
    const made = await orderStoreFee(fee)
    if (!screen.took(made)) return undefined
    return made.data ? { id_ref: made.data.id_payment, id_use: made.data.id_use } : void screen.banner(NONE)
  }

  return ({ id, price }: Pick<Fee, 'id' | 'price'>): Promise<boolean> =>
    pay(sale, { item: id, price, order: (anew) => order(id, anew), body: ({ id_use }) => nameOf(sale, id_use) })
}

const hasExpired = ({ ltm_pay, ltm_expire }: PaymentRecord): boolean => !!ltm_pay && Number(ltm_expire) < Date.now()

const nameOf = (sale: keyof typeof DEPOSITS, id_use: number | string | undefined): string =>
  Number(id_use) === DEPOSIT ? DEPOSITS[sale] : (membershipOf(id_use)?.fee ?? '')
