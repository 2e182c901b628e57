import { verifyIfLost } from '../../shell/lost_responses'
import { type ApiResponse, server, uri } from '../../shell/server'
import { type Branch, get_bank_name } from './bank'
import { type BankResult, DONE } from './result'

// What several rooms ask the partner bank about cards. `ask…` only reads; everything else changes something.

/** A card or an account at a bank, which is bound to an e-account or on its way there. */
export interface BankCard {
  bindingTxSN: string
  bankAccountName: string
  /** Can come as a number, and goes back as it came. */
  bankAccountNumber: string
  /** "11" of a person, "12" of a company. */
  bankAccountType: string | number
  bankCardType: number
  bankID: string
  branchName: string
  bankPhoneNumber: string
  credentialNumber: string
  /** 10 proved by an SMS code, 20 by the amount that the bank has sent. */
  bindingWay: number
  /** "15" waits for its code, "18" for its amount, "30" bound, "40" refused. */
  status: string | number
}

/** A card with its bank's name, which the server doesn't give. */
export type NamedCard = BankCard & { bank_name: string }
const named = (card: BankCard): NamedCard => ({ ...card, bank_name: get_bank_name(card.bankID) })

/** The cards of who is signed in, whatever has become of them, in the server's order. */
export async function askCards(): Promise<ApiResponse<NamedCard[]> | undefined> {
  const response = await server.list<BankCard>('/zj/bind/bank/curuser')
  return response && { ...response, data: response.data?.map(named) }
}

/** One card, also when it is no longer bound. */
export async function askCard(bindingTxSN: string): Promise<ApiResponse<NamedCard | null> | undefined> {
  const response = await server.get<BankCard | null>(uri`/zj/bind/bank/sn/${bindingTxSN}`)
  return response && { ...response, data: response.data && named(response.data) }
}

/** For `verifyIfLost`: whether a card is bound by now, or no longer, in the words in which the bank would have said so. */
const nowIs = (bindingTxSN: string, bound: boolean) => async (): Promise<BankResult | false> => {
  const response = await askCard(bindingTxSN)
  const is = String(response?.data?.status) === DONE
  return response?.res === 's' && is === bound && { ...response.data, code: '2000', status: DONE }
}

/**
 * The bank then sends a code to its owner's telephone, or an amount to the company's account. `before` is the serial of the
 * binding until then.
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
/** By the code or the amount. The bank counts the tries. */
export const verifyCard = (txSN: string, proof: { sMSCode: string } | { amount: number }) =>
  verifyIfLost(
    server.post<BankResult>('/zj/bind/bank/confir', {
      txSN,
      verifyWay: 'amount' in proof ? '20' : '10',
      ...proof,
    }),
    nowIs(txSN, true),
  )

/** The branches whose names hold a text. */
export const askBranches = (name: string) => server.list<Branch>('/identify/query/bankCode', { name })
