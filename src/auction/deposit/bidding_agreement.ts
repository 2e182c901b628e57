import { sessionNumber } from '../../shell/store'

/**
 * The bidding agreement that the user accepted last. `agreement_id`: the id of the agreement's lot. `session`: the
 * session in which he accepted it, because his acceptance doesn't count for the next user who signs in.
 */
let accepted = { agreement_id: '', session: 0 }

export const acceptAgreement = (agreement_id: string): void =>
  void (accepted = { agreement_id, session: sessionNumber() })
export const hasAcceptedAgreement = (id: string): boolean =>
  accepted.agreement_id === id && accepted.session === sessionNumber()
