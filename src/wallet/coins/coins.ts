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
