import { sessionNumber } from '../../shell/store'

/** The lot whose bidding agreement was accepted last. `session` makes this invalid when another user signs in. */
let accepted = { agreement_id: '', session: 0 }

export const acceptAgreement = (agreement_id: string): void =>
  void (accepted = { agreement_id, session: sessionNumber() })
export const hasAcceptedAgreement = (id: string): boolean =>
  accepted.agreement_id === id && accepted.session === sessionNumber()
