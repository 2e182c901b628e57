import { moneyText } from '../../common/money'
import { lastingStorage } from '../../common/screen_storage'
import { momentText } from './dates'

/** An entry of the company's bank statements: a payment, top-up or withdrawal. Amounts are in fen. */
export interface Movement {
  id: number | string
  /** Only for a top-up: its serial number at the bank. */
  txSN?: string
  createTime: number
  amount: number
  /** The amount that the seller receives, after the platform's fee. */
  splitAmount?: number
  status: string | number
  /**
   * For payments, 1: an order was paid. 4: money was taken from a seller's deposit.
   * For top-ups, 0: to the balance. 1: to the deposit. 3: to the balance by bank transfer.
   */
  type?: number
  remark?: string
  /** The order's id. The prefix "dct" means that the money was taken from the seller's deposit. */
  orderNo?: string | number
  paymentWay?: string
  bindingTxSN?: string
  servFee?: number
  failedMsg?: string
  has_detail?: boolean
}

/** Titles of the five statements. `log_index` is a position in this list. */
export const STATEMENT_TITLES = ['消费记录', '收款记录', '充值记录', '提现记录', '保证金记录']
export const [PAID, RECEIVED, TOP_UP, WITHDRAWAL, DEPOSIT] = [0, 1, 2, 3, 4]

/** Texts for the `status` of an entry. `stateText` completes "成功" and "失败", e.g. to "充值成功" for a top-up. */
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

/** Returns the text for the status of an entry, or the status code itself if it is unknown. */
export function stateText(status: string | number, log_index: number): string {
  const text = STATES[status] ?? String(status)
  const kind = { [TOP_UP]: '充值', [WITHDRAWAL]: '提现' }[log_index] ?? '支付'
  return ['30', '40'].includes(String(status)) ? kind + text : text
}

/** An entry with the texts for the list and for the detail screen. */
export interface ShownMovement extends Movement {
  ltm_time: string
  money: string
  id_log: string | number
  typeNew: string
}

export function showMovement(movement: Movement, log_index: number): ShownMovement {
  const { id, txSN, amount, splitAmount, createTime, status, remark } = movement
  const type = movement.type && Number(movement.type) // the server may send the number as a text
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

/** What a statement passes to the detail screen: the chosen entry, and the statement's position in `STATEMENT_TITLES`. */
export interface ChosenMovement {
  data: ShownMovement
  log_index: number
}
export const chosenMovement = lastingStorage<ChosenMovement>('ls_statement_detail_data')
