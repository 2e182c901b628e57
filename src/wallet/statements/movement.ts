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
  orderNo?: string
  paymentWay?: string
  bindingTxSN?: string
  servFee?: number
  failedMsg?: string
  has_detail?: boolean
}
