import { verifyIfLost } from '../../shell/lost_responses'
import { type ApiResponse, server, uri } from '../../shell/server'
import { type Branch, get_bank_name } from './bank'
import { type BankResult, DONE } from './result'

// Requests about bank cards, for several feature folders. Functions named `ask…` only read; all others change something.

/** A bank card or company account that is bound to an e-account (an account at the partner bank) or is being bound. */
export interface BankCard {
  bindingTxSN: string
  bankAccountName: string
  /** The server sometimes sends a number instead of a string. Requests must then also contain the number, not a string. */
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
  /** "15": waits for the SMS code. "18": waits for the amount of the test transfer. "30": bound. "40": refused. */
  status: string | number
}

/** A card with the name of its bank. The server's record contains only the bank's code, `bankID`. */
export type NamedCard = BankCard & { bank_name: string }
const named = (card: BankCard): NamedCard => ({ ...card, bank_name: get_bank_name(card.bankID) })

/** Loads the signed-in user's cards, whatever their `status`. A card that is being bound is the first in the list. */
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
 * Returns the check that `verifyIfLost` runs after a lost response. The check loads the card to see whether the request has
 * worked: the card must now be bound, or no longer bound if `bound` is false. If so, the check returns a successful result.
 */
const nowIs = (bindingTxSN: string, bound: boolean) => async (): Promise<BankResult | false> => {
  const response = await askCard(bindingTxSN)
  const is = String(response?.data?.status) === DONE
  return response?.res === 's' && is === bound && { ...response.data, code: '2000', status: DONE }
}

/**
 * Starts to bind a card. The bank then sends an SMS code to the owner, or a small test transfer to the company's account.
 * `before`: the `bindingTxSN` of the previous attempt, or "". If the response is lost, the first card on the server counts
 * as the new one only if its `bindingTxSN` differs from `before`.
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
/** Completes the binding of a card with the SMS code or transferred amount. The bank allows only a few attempts. */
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
