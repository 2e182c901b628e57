import type { Store } from './store'

/**
 * Where a store stands with its owner. `ending`: its term ends in this very millisecond. `other`: whatever the servers may
 * count beyond.
 */
export type StoreState = 'unopened' | 'open' | 'ending' | 'expired' | 'stopped' | 'reopening' | 'other'

/** By the servers' number for it, `state`. One that is less has never been opened. */
const STANDINGS: Record<number, StoreState> = { 2: 'open', 3: 'stopped', 4: 'reopening' }

type Stands = Pick<Store, 'state' | 'ltm_expire'>

export function storeState({ state, ltm_expire }: Stands, now = Date.now()): StoreState {
  const standing = state < 2 ? 'unopened' : (STANDINGS[state] ?? 'other')
  if (standing !== 'open' || ltm_expire > now) return standing
  return ltm_expire < now ? 'expired' : 'ending'
}

export const isOpen = (store: Stands | null | undefined): boolean => !!store && storeState(store) === 'open'

/** The best stores, which pay no fee. */
export const isGold = (store: Partial<Pick<Store, 'level'>> | null | undefined): boolean => store?.level === 40

/** For its visitors a store is open as long as its term runs, whatever else its owner has to do for it. */
export function storeStateForVisitors(
  store: Stands | null | undefined,
  now = Date.now(),
): 'open' | 'expired' | 'closed' {
  if (!store || store.state <= 0 || store.ltm_expire === now) return 'closed'
  return store.ltm_expire > now ? 'open' : 'expired'
}
