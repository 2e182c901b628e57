/** A movement of Kalvo币, in 1/1,000 yuan. */
export interface CoinEntry {
  id: number | string
  desc: string
  /** Without a sign. */
  money: number
  /** 1 income, 2 expense. */
  type_change: number
  /** The kind of movement. */
  val_desc: number
  ltm_create: number
}

/** How many coins one can buy at a time. `price` is what a company pays for them; a person pays `money`. */
export interface CoinPlan {
  id: number | string
  money: number
  price?: number
}
