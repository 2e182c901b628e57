import type { Store } from '../trade/store/store'
import { type Answer, server } from '../shell/server'
import { type Known, known, unknown } from '../shell/who'
import { arrived, WAITS } from '../trade/payment/paid'

/**
 * The store of who is signed in; `null`: his company has none. As long as one is paid for that isn't open yet, it is unknown. For a tap that is to tell why it can't be had:
 * `askStore((answer) => screen.took(answer))`.
 */
export async function askStore(
  took = (answer: Answer | undefined) => answer?.res === 's',
): Promise<Known<Store | null>> {
  const paid = await arrived('storePackage')
  const answer = await server.get<Store | null>('/icshop/info')
  // Nobody is offered what he has just paid for.
  if (paid === false && answer?.res === 's' && !isOpen(answer.data)) {
    took({ res: 'f', msg: WAITS })
    return unknown
  }
  return known(took(answer) ? answer : undefined, ({ data }) => data ?? null)
}

const isOpen = (store: Store | null | undefined) => store?.state === 2 && store.ltm_expire > Date.now()

/** Gives a company what its store may do, once that has been paid for. */
export const flushRole = () => server.get('/icshop/flushrole')

/** The single numbers or products of a field that joins them by ",". */
export const severalOf = (joined: string | null | undefined): string[] => (joined ? String(joined).split(',') : [])

/** The mail address that a store gives to its customers. */
export const MAIL = /^[\w.-]+@[A-Za-z\d-]+(\.[A-Za-z\d-]+)*\.[A-Za-z\d]{2,6}$/
