import { sessionNumber } from '../../shell/store'

/** The lot whose bidding agreement was accepted last, for as long as the app runs. Nobody has agreed for the next user. */
let agreed = { agreement_id: '', turn: 0 }

export const acceptAgreement = (agreement_id: string): void => void (agreed = { agreement_id, turn: sessionNumber() })
export const hasAcceptedAgreement = (id: string): boolean =>
  agreed.agreement_id === id && agreed.turn === sessionNumber()
