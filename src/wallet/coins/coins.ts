/** An entry in the log of a coin balance (Kalvo币): coins that were added or spent. */
export interface CoinEntry {
  id: number | string
  desc: string
  /** In 1/1,000 yuan, always positive: `type_change` tells the direction. */
  money: number
  /** 1 income, 2 expense. */
  type_change: number
  /** The reason for the change, as a code: see `BADGES`. */
  val_desc: number
  ltm_create: number
}

/** An offer of coins, in 1/1,000 yuan. The buyer gets `money`. A company pays `price` for it, a person pays `money`. */
export interface CoinPlan {
  id: number | string
  money: number
  price?: number
}

/** Returns the badge for a log entry: one character for the reason (`val_desc`), or '' if the code is unknown. */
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
