/** What a company has paid to bid for a lot, with that lot. Amounts are thousandths. */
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
  /** The floor for everything, and what it was sold for. */
  price_unit: number
  price: number
  amount?: number
  amount_quantifier?: string
}

/** Where a deposit is transferred to. Each buyer adds another small sum, by which his transfer is known. */
export interface DepositAccount {
  name_bank_platform: string
  id_bank_pay_to: string
  money_deposit: number
  money_addition: number
  money_deposit_actual: number
}
