/** The fields of a lot that contain its state, as number codes. */
export interface LotState {
  /**
   * -1: rejected, 1: draft, 2: in review, 3: approved, 7: scheduled, 6: bidding, 8: sold, 10: unsold, -3: valued by the
   * platform. Drafts that the platform has valued keep code 1 and have `flag_evaluate` 2.
   */
  state_goods?: number | string
  /** Valuation of a draft by the platform. 1: requested by the seller. 2: finished. 0 or empty: not requested. */
  flag_evaluate?: number | string | null
}

/** Tabs of the seller's list of lots. The first tab shows all lots. */
export const SELLER_TABS = [
  '全部',
  '草稿',
  '我的估价',
  '审核中',
  '审核通过',
  '审核被拒',
  '等待竞买',
  '竞买中',
  '竞买结束',
  '未成交',
]

/** Buttons on the cards in a seller's list of lots. */
export type Action = 'edit' | 'republish' | 'result' | 'shelve' | 'order' | 'withdraw' | 'delete'

interface SellersState {
  /** Index in `SELLER_TABS` of the tab that lists the lot. */
  tab: number
  name: string
  look?: 'good' | 'warn' | 'bad' | 'accent'
  actions: Action[]
}

const DRAFTS: Record<number, SellersState | undefined> = {
  0: { tab: 1, name: '草稿', actions: ['edit', 'delete'] },
  1: { tab: 2, name: '估价中', look: 'warn', actions: ['withdraw', 'delete'] },
  2: { tab: 2, name: '估价完成', look: 'good', actions: ['edit', 'result', 'delete'] },
}
const STATES: Record<number, SellersState | undefined> = {
  2: { tab: 3, name: '审核中', look: 'warn', actions: ['withdraw'] },
  3: { tab: 4, name: '审核通过', look: 'good', actions: ['edit', 'shelve'] },
  [-1]: { tab: 5, name: '审核被拒', look: 'bad', actions: ['edit', 'result'] },
  7: { tab: 6, name: '等待竞买', look: 'good', actions: [] },
  6: { tab: 7, name: '竞买中', look: 'accent', actions: [] },
  8: { tab: 8, name: '竞买结束', actions: ['order'] },
  10: { tab: 9, name: '未成交', actions: ['republish'] },
}

/** Returns how the seller's list shows a lot. Undefined: it has no tag or buttons, and is only in the first tab. */
export const lotStateForSeller = ({ state_goods, flag_evaluate }: LotState): SellersState | undefined =>
  isDraft(state_goods) ? DRAFTS[Number(flag_evaluate)] : STATES[Number(state_goods)]

// Each of these functions checks whether a lot's `state_goods` is a certain state.
const is =
  (code: number) =>
  (state_goods: unknown): boolean =>
    Number(state_goods) === code
export const isDraft = is(1)
export const isInReview = is(2)
export const isApproved = is(3)
export const isSentBack = is(-1)
export const isValued = is(-3)
export const isScheduled = is(7)
export const isBidding = is(6)
export const isSold = is(8)
export const isUnsold = is(10)
