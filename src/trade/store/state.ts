import type { Store } from './store'

/**
 * State of a store, as its owner sees it. `ending` lasts only one millisecond: the time is exactly `ltm_expire`, neither
 * before it (`open`) nor after it (`expired`). Some screens treat it as open. `other`: a state number that the app doesn't
 * know.
 */
export type StoreState = 'unopened' | 'open' | 'ending' | 'expired' | 'stopped' | 'reopening' | 'other'

/** Names of the store states, keyed by the servers' state number. Numbers below 2: the store was never opened. */
const STATE_NAMES: Record<number, StoreState> = { 2: 'open', 3: 'stopped', 4: 'reopening' }

type WithState = Pick<Store, 'state' | 'ltm_expire'>

export function storeState({ state, ltm_expire }: WithState, now = Date.now()): StoreState {
  const stateName = state < 2 ? 'unopened' : (STATE_NAMES[state] ?? 'other')
  if (stateName !== 'open' || ltm_expire > now) return stateName
  return ltm_expire < now ? 'expired' : 'ending'
}

export const isOpen = (store: WithState | null | undefined): boolean => !!store && storeState(store) === 'open'

/** Returns whether a store has the highest level, gold. Gold stores pay no service fee. */
export const isGold = (store: Partial<Pick<Store, 'level'>> | null | undefined): boolean => store?.level === 40

/** Returns a store's state for visitors: open until the paid term ends, even if the owner sees the state `stopped`. */
export function storeStateForVisitors(
  store: WithState | null | undefined,
  now = Date.now(),
): 'open' | 'expired' | 'closed' {
  if (!store || store.state <= 0 || store.ltm_expire === now) return 'closed'
  return store.ltm_expire > now ? 'open' : 'expired'
}
