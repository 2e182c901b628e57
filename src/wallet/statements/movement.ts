import { moneyText } from '../../common/money'
import { lastingStorage } from '../../common/screen_storage'
import { momentText } from './dates'

/** A movement of money in the e-account, as the statements list it. Amounts are in fen. */
export interface Movement {
  id: number | string
  /** Of top-ups. */
  txSN?: string
  createTime: number
  amount: number
  /** What the receiving side gets of a payment. */
  splitAmount?: number
  status: string | number
  /** Payments: 1 order, 4 taken from a deposit. Top-ups: 0 balance, 1 deposit, 3 balance by bank transfer. */
  type?: number
  remark?: string
  /** The order; "dct" before it says that it was taken from the seller's deposit. */
  orderNo?: string | number
  paymentWay?: string
  bindingTxSN?: string
  servFee?: number
  failedMsg?: string
  has_detail?: boolean
}

/** What the statements are called, by the place that `log_index` names. */
export const STATEMENT_TITLES = ['消费记录', '收款记录', '充值记录', '提现记录', '保证金记录']
export const [PAID, RECEIVED, TOP_UP, WITHDRAWAL, DEPOSIT] = [0, 1, 2, 3, 4]

/** How a movement stands. What succeeded or failed says what it was. */
const STATES: Record<string, string> = {
  10: '未支付',
  20: '银行处理中',
  30: '成功',
  40: '失败',
  50: '订单关闭',
  60: '退款中',
  70: '已退款',
  80: '待确认',
}

/** A code without a text is shown as it is. */
export function stateText(status: string | number, log_index: number): string {
  const text = STATES[status] ?? String(status)
  const what = { [TOP_UP]: '充值', [WITHDRAWAL]: '提现' }[log_index] ?? '支付'
  return ['30', '40'].includes(String(status)) ? what + text : text
}

/** A movement with what its row and its own screen show. */
export interface ShownMovement extends Movement {
  ltm_time: string
  money: string
  id_log: string | number
  typeNew: string
}

export function showMovement(movement: Movement, log_index: number): ShownMovement {
  const { id, txSN, amount, splitAmount, createTime, status, remark } = movement
  const type = movement.type && Number(movement.type) // also where it comes as a text
  const received = log_index === RECEIVED && type === 1
  const intoBalance = type === 0 || type === 3
  return {
    ...movement,
    type,
    ltm_time: momentText(createTime),
    money: moneyText(received ? splitAmount : amount, { unit: 'fen' }),
    id_log: log_index === TOP_UP ? (txSN ?? '') : id,
    remark: log_index !== TOP_UP ? remark : intoBalance ? '余额充值' : '保证金充值',
    typeNew: stateText(status, log_index),
  }
}

/** For the detail screen, with the kind of the list that it was chosen in. */
export interface ChosenMovement {
  data: ShownMovement
  log_index: number
}
export const chosenMovement = lastingStorage<ChosenMovement>('ls_statement_detail_data')
