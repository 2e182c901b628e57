import { verifyIfLost } from '../../shell/lost_responses'
import { type ApiResponse, server, uri } from '../../shell/server'
import { type Branch, get_bank_name } from './bank'
import { type BankResult, DONE } from './result'

// Requests about bank cards, for several feature folders. Functions named `ask…` only read; all others change something.

/** A bank card or company account that is bound to an e-account (an account at the partner bank) or is being bound. */
export interface BankCard {
  bindingTxSN: string
  bankAccountName: string
  /** The server sometimes sends a number instead. Requests must then send a number back. */
  bankAccountNumber: string
  /** "11": card of a person. "12": account of a company. */
  bankAccountType: string | number
  bankCardType: number
  bankID: string
  branchName: string
  bankPhoneNumber: string
  credentialNumber: string
  /** How the owner proves that the card is theirs. 10: with an SMS code. 20: with the amount of a small test transfer. */
  bindingWay: number
  /** "15": the user must enter the SMS code. "18": must enter the amount of the test transfer. "30": bound. "40": refused. */
  status: string | number
}

/** A card with the name of its bank, which the server's record lacks. */
export type NamedCard = BankCard & { bank_name: string }
const named = (card: BankCard): NamedCard => ({ ...card, bank_name: get_bank_name(card.bankID) })

/** Loads all cards of the signed-in user, including unbound and refused ones, in the server's order. */
export async function askCards(): Promise<ApiResponse<NamedCard[]> | undefined> {
  const response = await server.list<BankCard>('/zj/bind/bank/curuser')
  return response && { ...response, data: response.data?.map(named) }
}

/** Loads a card, even if it is no longer bound. */
export async function askCard(bindingTxSN: string): Promise<ApiResponse<NamedCard | null> | undefined> {
  const response = await server.get<BankCard | null>(uri`/zj/bind/bank/sn/${bindingTxSN}`)
  return response && { ...response, data: response.data && named(response.data) }
}

/**
 * Returns a check for `verifyIfLost`, which runs after a lost response. The check loads the card. If the card is now bound
 * (or unbound, if `bound` is false), the check returns the result that the lost response would have contained.
 */
const nowIs = (bindingTxSN: string, bound: boolean) => async (): Promise<BankResult | false> => {
  const response = await askCard(bindingTxSN)
  const is = String(response?.data?.status) === DONE
  return response?.res === 's' && is === bound && { ...response.data, code: '2000', status: DONE }
}

/**
 * Starts to bind a card. The bank then sends an SMS code to the owner, or a small test transfer to the company's account.
 * `before`: the `bindingTxSN` of the previous attempt. If the response is lost, a card with another id is the new one.
 */
export const bindCard = (card: Partial<BankCard>, before: string) =>
  verifyIfLost(
    server.post<BankResult>('/zj/bind/bank', { ...card }),
    async (former) => {
      const cards = (await askCards())?.data
      const first = cards?.[0]
      const isNew = !!first && first.bindingTxSN !== former && String(first.status) !== DONE
      return cards && isNew && String(first.bankAccountNumber) === String(card.bankAccountNumber) && first
    },
    before,
  )
export const unbindCard = (bindingTxSN: string) =>
  verifyIfLost(server.post<BankResult>('/zj/bind/bank', { operationFlag: 20, bindingTxSN }), nowIs(bindingTxSN, false))
/** Sends the SMS code or transferred amount that the user has entered to bind a card. Only a few attempts are allowed. */
export const verifyCard = (txSN: string, proof: { sMSCode: string } | { amount: number }) =>
  verifyIfLost(
    server.post<BankResult>('/zj/bind/bank/confir', {
      txSN,
      verifyWay: 'amount' in proof ? '20' : '10',
      ...proof,
    }),
    nowIs(txSN, true),
  )

/** Searches bank branches by a part of their name. */
export const askBranches = (name: string) => server.list<Branch>('/identify/query/bankCode', { name })
