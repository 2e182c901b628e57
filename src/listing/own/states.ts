import type { Listing } from '../../trade/listing/listing'

/** What a company can do with its own listings. The state of a listing decides which actions are possible. */
export type Action = 'edit' | 'delete' | 'revoke' | 'putOn' | 'withdraw'

interface State {
  /** The servers' number for this state. */
  code: Listing['state_goods']
  name: string
  tone?: 'good' | 'warn' | 'bad'
  /** Possible actions, in the order of their buttons. The last one is the usual next step. */
  actions: Action[]
}

/** States of a listing, in their usual order. Screens use the functions below instead of the codes. */
const STATES = {
  draft: { code: 1, name: '草稿', actions: ['delete', 'edit'] },
  inReview: { code: 2, name: '待审核', tone: 'warn', actions: ['revoke'] },
  rejected: { code: -1, name: '审核被拒', tone: 'bad', actions: ['edit'] },
  approved: { code: 3, name: '审核通过', tone: 'good', actions: ['edit', 'putOn'] },
  onSale: { code: 4, name: '在售', tone: 'good', actions: ['withdraw'] },
  withdrawn: { code: 5, name: '已下架', actions: ['delete', 'edit', 'putOn'] },
} satisfies Record<string, State>
export type StateName = keyof typeof STATES

const BY_CODE = new Map(Object.values(STATES).map((state: State) => [state.code, state]))

type WithState = Pick<Listing, 'state_goods'>

/** Returns the name, colour and possible actions of a listing's state. In an unknown state, it can only be edited. */
export const stateOf = ({ state_goods }: WithState): Omit<State, 'code'> =>
  BY_CODE.get(state_goods) ?? { name: '', actions: ['edit'] }

/** Returns the servers' number for a state. */
export const stateCode = (name: StateName): Listing['state_goods'] => STATES[name].code

/**
 * Makes a function that returns whether a listing is in the state `name`. The editor can pass `state_goods` as text, so
 * it is converted to a number.
 */
const is =
  (name: StateName) =>
  (listing: WithState | null | undefined): boolean =>
    Number(listing?.state_goods) === STATES[name].code
export const isDraft = is('draft')
export const isInReview = is('inReview')
const isApproved = is('approved')
export const isOnSale = is('onSale')
export const isWithdrawn = is('withdrawn')
/** Returns whether a listing is in review or approved. If its reviewed data change, it needs a new review. */
export const isReviewed = (listing: WithState): boolean => isInReview(listing) || isApproved(listing)

/** Filters for the list of the company's listings. `state`: the server's number for their state, or "0" for all. */
export const STATE_FILTERS = [
  { name: '全部', state: '0' },
  ...(['rejected', 'draft', 'inReview', 'onSale'] as const).map((state) => ({
    name: STATES[state].name,
    state: String(stateCode(state)),
  })),
  { name: '下架', state: String(stateCode('withdrawn')) },
]
