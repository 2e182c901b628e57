import type { NamedCard } from '../../common/bank/api'
import { boundCards } from '../../common/bank/cards'
import type { Company } from '../../shell/signed_in_user'
import type { CertRecord } from '../materials/fields'

/** Where a run stands: a card to be bound and proved, the materials, their last look, the review, the contract. */
export type Step = 'card' | 'materials' | 'sheet' | 'review' | 'signing' | 'done' | 'refused'

/** What the servers have told so far. */
export interface KnownFacts {
  /** Whether the contract with the bank is signed. */
  signed?: boolean
  company?: Company | null
  file?: CertRecord | null
  cards?: NamedCard[]
}
export type FactName = keyof KnownFacts

/**
 * Where a run stands, or what has to be known before anybody can say. Answers may come in any order: what decides is
 * waited for, so that nobody types into a form that is not his.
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
