import type { NamedCard } from '../../common/bank/api'
import { boundCards } from '../../common/bank/cards'
import type { Company } from '../../shell/signed_in_user'
import type { CertRecord } from '../materials/fields'

/**
 * Steps of a certification: bank card, company data (`materials`), summary to check (`sheet`), review, signing the
 * contract, and the two outcomes.
 */
export type Step = 'card' | 'materials' | 'sheet' | 'review' | 'signing' | 'done' | 'refused'

/** Data that decide which step comes next, as far as they are loaded. */
export interface KnownFacts {
  /** True if the company has signed its contract with the partner bank. */
  signed?: boolean
  company?: Company | null
  file?: CertRecord | null
  cards?: NamedCard[]
}
export type FactName = keyof KnownFacts

/**
 * Returns the current step of a certification, or the names of the data that must be loaded first. Never returns a step
 * that later data could change: the user might already be typing into the wrong form.
 */
export function nextStep(known: KnownFacts): Step | FactName[] {
  const { signed, company, file, cards } = known
  const contract = company?.sign_status
  if (contract === 2) return 'done'
  if (contract === 0 || contract === 1) return 'signing'
  if (company === undefined || file === undefined)
    return (['company', 'file'] as const).filter((name) => known[name] === undefined)
  if (!cards) return ['cards']

  const status = String(file?.status)
  if (status === '20') return 'review'
  if (status === '40') return 'refused'
  if (status === '30') return signed === undefined ? ['signed'] : signed ? 'done' : 'signing'
  return boundCards(cards).length ? 'materials' : 'card'
}
