import { server } from '../shell/server'
import { type Company, type Known, known } from '../shell/who'

/** Where the certification of somebody's company stands. */
export interface CertState {
  /** There is one once it is certified. */
  company?: Company | null
  /** His application; none yet. */
  cert?: { identify_state: number } | null
}

export async function askCertState(): Promise<Known<CertState>> {
  const answer = await server.get<never, CertState>('/cert/state')
  return known(answer?.res === 's' ? answer : undefined, (given) => given)
}
