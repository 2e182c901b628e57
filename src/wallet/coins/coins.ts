/** An entry in the list of income and expenses of a coin balance. Coins (Kalvo币) pay for services of the platform. */
export interface CoinEntry {
  id: number | string
  desc: string
  /** In 1/1,000 yuan. Always positive: `type_change` tells whether the coins were added or spent. */
  money: number
  /** 1: income. 2: expense. */
  type_change: number
  /** Code for what the coins were spent on, or where they came from. `BADGES` lists the codes. */
  val_desc: number
  ltm_create: number
}

/**
 * An amount of coins on sale. The buyer receives `money`. Companies pay `price`, private users pay `money`. Both are in
 * 1/1,000 yuan.
 */
export interface CoinPlan {
  id: number | string
  money: number
  price?: number
}

/** Returns the character that stands for a code, e.g. "充" for a top-up. Returns '' if the code is unknown. */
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
