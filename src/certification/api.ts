import { type HeaderSet, server } from '../shell/server'
import { type Company, type Known, known } from '../shell/who'
import type { CertFile } from './materials/fields'

/** An application of the older kind: an amount that comes to the company's account proves that it is its own. */
export interface Application {
  id: number
  /** 1 draft, 2 in review, 3 the amount is awaited, 4 certified, -1 refused, -2 lapsed, -3 frozen. */
  identify_state: number
  /** Markup. */
  refuse_details?: string
  /** Until when the draft, or the amount, is waited for. */
  at_ltm_expired?: number
  /** When the review has ended. */
  at_ltm_commit?: number
  company_name?: string
  tel?: string
  bank_name?: string
  bank_card_id?: string
  company_address?: string
  id_division?: string | number
  type?: number
}

/** Where the certification of somebody's company stands. */
export interface CertState {
  /** There is one once it is certified. */
  company?: Company | null
  /** His application; none yet. */
  cert?: Application | null
}

/** The whole answer, for who tells a refusal. */
export const getCertState = (header?: HeaderSet) => server.get<never, CertState>('/cert/state', {}, { header })

export async function askCertState(): Promise<Known<CertState>> {
  const answer = await getCertState()
  return known(answer?.res === 's' ? answer : undefined, (given) => given)
}

/** What was handed in to the partner bank, and what has become of it; `null` as long as nothing has been saved. */
export async function askFile(): Promise<Known<CertFile | null>> {
  const answer = await server.post<CertFile | null>('/zj/unfinish/cert')
  return known(answer, ({ res, data }) => (res === 's' && data && typeof data === 'object' ? data : null))
}
