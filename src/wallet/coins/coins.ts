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

/** The kind of a movement in one character. */
export function coinBadge(val_desc: number): string {
  const found = Object.entries(BADGES).find(([, kinds]) => kinds.includes(Number(val_desc)))
  return found?.[0] ?? ''
}
const BADGES = {
  服: [1, 2, 3],
  退: [4, 10, 12, 21, 22],
  刷: [5],
  充: [6, 8, 13, 24],
  签: [7],
  顶: [9],
  陪: [11],
  付: [20],
  合: [23],
  邮: [31],
}
