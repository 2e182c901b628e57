/** A deposit that a company has paid to bid for a lot, with data of the lot. Prices: 1/1,000 of the lot's currency. */
export interface Deposit {
  id_deposit: number | string
  ltm_deposit_create: number
  id_goods_revision: number | string
  name_goods: string
  url_pic: string
  state_goods: number
  state_deposit: number
  state_order?: number
  money_unit: number
  /** Starting price of the whole lot, even if bids are per piece. */
  price_unit: number
  /** Price for which the whole lot was sold. 0 if it hasn't been sold. */
  price: number
  amount?: number
  amount_quantifier?: string
}

/**
 * Bank account for a deposit, and the amounts in 1/1,000 yuan. `money_addition` is a small extra sum that differs for
 * each buyer, so that the platform can recognise his transfer.
 */
export interface DepositAccount {
  name_bank_platform: string
  id_bank_pay_to: string
  money_deposit: number
  money_addition: number
  money_deposit_actual: number
}
