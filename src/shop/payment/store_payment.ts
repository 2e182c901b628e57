import { useScreen } from '../../shell/navigation'
import {
  askLastStorePayment,
  askPayment,
  createStoreFeeOrder,
  isRecordPaid,
  type OrderedItem,
  PAYMENT_NOT_CREATED,
  type PaymentRecord,
} from '../../trade/payment/api'
import { useWechatPay } from '../../trade/payment/wechat_pay'
import { useStoreOpening } from '../opening/opening'
import { DEPOSIT_FEE_ID, membershipOf, type StoreFee } from '../opening/packages'

/** The name of a deposit fee on WeChat's payment page, keyed by the kind of sale. */
const DEPOSIT_NAMES = { storePackage: 'IC保证金', storeDeposit: '保证金充值费用' }

/** Returns a function that pays for a store's membership or deposit. See `useWechatPay` for `onPaid`. */
export function useStorePayment(sale: keyof typeof DEPOSIT_NAMES, onPaid: (payment: PaymentRecord) => unknown) {
  const screen = useScreen()
  const pay = useWechatPay(onPaid)
  const { companyOf, ensureStore } = useStoreOpening()

  /**
   * Creates the order. If the company has already paid, perhaps on another device, and nobody has opened the receipt yet,
   * returns the earlier payment, so that the company doesn't pay twice.
   */
  async function order(fee: StoreFee['id'], anew: boolean): Promise<OrderedItem | undefined> {
    const company = await companyOf()
    if (!company) return undefined
    const last = await screen.ifStillHere(askLastStorePayment(company.company_id))
    if (!screen.checkSuccess(last)) return undefined
    if (last.data && !hasExpired(last.data)) {
      const response = await screen.ifStillHere(askPayment(sale, last.data.id_payment))
      if (!screen.checkSuccess(response)) return undefined
      if (isRecordPaid(response.data)) return { id_ref: fee, ...last.data, ...response.data }
      if (response.data && !anew) return void screen.showBanner('上一笔支付正在处理中，请稍后再试')
    }

    if (sale === 'storePackage' && !(await screen.ifStillHere(ensureStore()))) return undefined
    const made = await createStoreFeeOrder(fee)
    if (!screen.checkSuccess(made)) return undefined
    return made.data
      ? { id_ref: made.data.id_payment, id_use: made.data.id_use }
      : void screen.showBanner(PAYMENT_NOT_CREATED)
  }

  return ({ id, price }: Pick<StoreFee, 'id' | 'price'>): Promise<boolean> =>
    pay(sale, { item: id, price, order: (anew) => order(id, anew), body: ({ id_use }) => nameOf(sale, id_use) })
}

const hasExpired = ({ ltm_pay, ltm_expire }: PaymentRecord): boolean => !!ltm_pay && Number(ltm_expire) < Date.now()

const nameOf = (sale: keyof typeof DEPOSIT_NAMES, id_use: number | string | undefined): string =>
  Number(id_use) === DEPOSIT_FEE_ID ? DEPOSIT_NAMES[sale] : (membershipOf(id_use)?.fee ?? '')
