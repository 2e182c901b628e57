import type { Store } from '../trade/store/store'
import { type Answer, server } from '../shell/server'
import { type Known, known } from '../shell/who'

/**
 * The store of who is signed in; `null`: his company has none. For a tap that is to tell why it can't be had:
 * `askStore((answer) => screen.took(answer))`.
 */
export async function askStore(
  took = (answer: Answer | undefined) => answer?.res === 's',
): Promise<Known<Store | null>> {
  const answer = await server.get<Store | null>('/icshop/info')
  return known(took(answer) ? answer : undefined, ({ data }) => data ?? null)
}

/** The single numbers or products of a field that joins them by ",". */
export const severalOf = (joined: string | null | undefined): string[] => (joined ? String(joined).split(',') : [])

/** The mail address that a store gives to its customers. */
export const MAIL = /^[\w.-]+@[A-Za-z\d-]+(\.[A-Za-z\d-]+)*\.[A-Za-z\d]{2,6}$/
