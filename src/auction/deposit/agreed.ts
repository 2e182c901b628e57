import { sessionTurn } from '../../shell/store'

/** The lot whose bidding agreement was accepted last, for as long as the app runs. Nobody has agreed for the next user. */
let agreed = { agreement_id: '', turn: 0 }

export const agree = (agreement_id: string): void => void (agreed = { agreement_id, turn: sessionTurn() })
export const hasAgreed = (id: string): boolean => agreed.agreement_id === id && agreed.turn === sessionTurn()
