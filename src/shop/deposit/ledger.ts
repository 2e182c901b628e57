/** A store's deposit at the platform. All amounts in this file are in 1/1,000 yuan. */
export interface StoreDeposit {
  money: number
  /** 2: a refund is in progress. Below 2: the store can request a refund. Above 2: unknown. */
  state: number
}
export const isRefunding = (held: StoreDeposit | null | undefined): boolean => Number(held?.state) === 2
export const mayRefund = (held: StoreDeposit | null | undefined): boolean => !!held && held.state < 2

export interface TopUp {
  id_payment: number | string
  money: number
  ltm_create: number
}

/** An amount taken from the deposit: a penalty for a breached order, or a refund to the store. */
export interface Deduction {
  id: number | string
  money: number
  ltm_create: number
  memo?: string
  /** Only for a penalty: the id of the breached order. */
  id_ref?: number | string
}

/** A top-up that is old enough to be refunded. `balance`: the part of the top-up that is left. */
export interface Refundable {
  id: number | string
  id_payment: number | string
  balance: number
  ltm_create: number
}

const BREACHED_ORDER = '订单违约，扣除押金'
const BADGES: Record<string, string> = { [BREACHED_ORDER]: '违', 店铺退回押金: '退' }

/** A top-up of the deposit, or a deduction from it. For a deduction, `money` is negative. */
export interface LedgerEntry {
  code: string
  money: number
  memo: string
  badge?: string
  ltm_create: number
  /** Only for a penalty: the id of the breached order. */
  id_order?: number | string
}

/** Merges deductions and top-ups into one list, newest first. */
export function ledgerOf(deductions: Deduction[], topUps: TopUp[]): LedgerEntry[] {
  const taken = deductions.map(({ id, money, memo = '', ltm_create, id_ref }) => ({
    code: String(id ?? ''),
    money: -money,
    memo,
    badge: BADGES[memo],
    ltm_create,
    id_order: memo === BREACHED_ORDER ? id_ref : undefined,
  }))
  const paid = topUps.map(({ id_payment, money, ltm_create }) => ({
    code: String(id_payment ?? ''),
    money,
    memo: '保证金充值',
    badge: '充',
    ltm_create,
  }))
  return [...taken, ...paid].sort((a, b) => b.ltm_create - a.ltm_create)
}
