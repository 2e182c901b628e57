import type { Listing } from '../../trade/listing/listing'

/** What an owner can do with a listing where it stands. */
export type Action = 'edit' | 'delete' | 'revoke' | 'putOn' | 'withdraw'

interface State {
  /** The servers' number for it, `state_goods`. */
  code: Listing['state_goods']
  name: string
  tone?: 'good' | 'warn' | 'bad'
  /** The last one leads on. */
  actions: Action[]
}

/** In the order of a listing's life. No screen knows a code: it asks the functions below. */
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

type Stands = Pick<Listing, 'state_goods'>

/** What the card of a listing shows of it. */
export const stateOf = ({ state_goods }: Stands): Omit<State, 'code'> =>
  BY_CODE.get(state_goods) ?? { name: '', actions: ['edit'] }

/** For requests that name a state. */
export const stateCode = (name: StateName): Listing['state_goods'] => STATES[name].code

/** The editor has the record as it came, and its code perhaps as a text. */
const is =
  (name: StateName) =>
  (listing: Stands | null | undefined): boolean =>
    Number(listing?.state_goods) === STATES[name].code
export const isDraft = is('draft')
export const isInReview = is('inReview')
const isApproved = is('approved')
export const isOnSale = is('onSale')
export const isWithdrawn = is('withdrawn')
/** A reviewer has it before him, or has read it last: what he reads is not changed without a word. */
export const isReviewed = (listing: Stands): boolean => isInReview(listing) || isApproved(listing)

/** By which the list is filtered, with the code that the server wants; "0" is all. */
export const STATE_FILTERS = [
  { name: '全部', state: '0' },
  ...(['rejected', 'draft', 'inReview', 'onSale'] as const).map((state) => ({
    name: STATES[state].name,
    state: String(stateCode(state)),
  })),
  { name: '下架', state: String(stateCode('withdrawn')) },
]
