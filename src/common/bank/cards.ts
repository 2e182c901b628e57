import { ref, shallowRef } from 'vue'
import { listOf, server } from '../../shell/server'
import { type Known, known, unknown } from '../../shell/who'
import { get_bank_name } from './bank'

/** A card or an account at a bank, which is bound to an e-account or on its way there. */
export interface BankCard {
  bindingTxSN: string
  bankAccountName: string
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

/** The cards of who is signed in, whatever has become of them, in the server's order. */
export async function askCards(): Promise<Known<NamedCard[]>> {
  const answer = await server.get<BankCard[]>('/zj/bind/bank/curuser')
  return known(answer?.res === 's' ? answer : undefined, ({ data }) =>
    listOf(data).map((card) => ({ ...card, bank_name: get_bank_name(card.bankID) })),
  )
}

/** One card, also when it is no longer bound. */
export async function askCard(bindingTxSN: string): Promise<NamedCard | undefined> {
  const answer = await server.get<BankCard | null>(`/zj/bind/bank/sn/${bindingTxSN}`)
  const card = answer?.res === 's' ? answer.data : undefined
  return card ? { ...card, bank_name: get_bank_name(card.bankID) } : undefined
}

/** Only these can pay, or be paid to. */
export const boundOf = <Card extends BankCard>(cards: Card[]): Card[] =>
  cards.filter(({ status }) => String(status) === '30')

/** The bound cards of a screen: undefined until they are there. */
export function useBoundCards() {
  const cards = shallowRef<NamedCard[]>()
  const failed = ref(false)
  async function load(): Promise<void> {
    failed.value = false
    const all = await askCards()
    if (all === unknown) failed.value = true
    else cards.value = boundOf(all)
  }
  return { cards, failed, load }
}

/** 6222****1234 */
export const masked = (number: string): string => `${number.slice(0, 4)}****${number.slice(-4)}`
