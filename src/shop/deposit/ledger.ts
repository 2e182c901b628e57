/** Records of the deposit that a store keeps with the platform. Amounts are in 1/1,000 yuan. */
export interface StoreDeposit {
  money: number
  /** See below; nothing is known of more. */
  state: number
}
/** A part of it is on its way back to the store. */
export const isRefunding = (held: StoreDeposit | null | undefined): boolean => Number(held?.state) === 2
/** Another part can be asked back. */
export const mayRefund = (held: StoreDeposit | null | undefined): boolean => !!held && held.state < 2

export interface TopUp {
  id_payment: number | string
  money: number
  ltm_create: number
}

/** What was taken from the deposit: for a broken order, or because the store asked for it back. */
export interface Deduction {
  id: number | string
  money: number
  ltm_create: number
  memo?: string
  /** The order of an order that was broken. */
  id_ref?: number | string
}

/** A top-up that is old enough to be asked back, with what is left of it. */
export interface Refundable {
  id: number | string
  id_payment: number | string
  balance: number
  ltm_create: number
}

const BROKEN_ORDER = '订单违约，扣除押金'
const BADGES: Record<string, string> = { [BROKEN_ORDER]: '违', 店铺退回押金: '退' }

/** A line of the ledger; `money` is negative for what was taken. */
export interface LedgerEntry {
  code: string
  money: number
  memo: string
  badge?: string
  ltm_create: number
  /** Which order was broken. */
  id_order?: number | string
}

/** Both kinds of records as one list, the newest first. */
export function ledgerOf(deductions: Deduction[], topUps: TopUp[]): LedgerEntry[] {
  const taken = deductions.map(({ id, money, memo = '', ltm_create, id_ref }) => ({
    code: String(id ?? ''),
    money: -money,
    memo,
    badge: BADGES[memo],
    ltm_create,
    id_order: memo === BROKEN_ORDER ? id_ref : undefined,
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
