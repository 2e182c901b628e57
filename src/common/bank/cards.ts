import type { ApiResponse } from '../../shell/server'
import { askCards, type BankCard, type NamedCard } from './api'

/** Returns the cards that are bound. Only these can be used for payments, top-ups and withdrawals. */
export const boundCards = <Card extends BankCard>(cards: Card[]): Card[] =>
  cards.filter(({ status }) => String(status) === '30')

export async function askBoundCards(): Promise<ApiResponse<NamedCard[]> | undefined> {
  const response = await askCards()
  return response && { ...response, data: response.data && boundCards(response.data) }
}

/** Returns the bank's name with the last four digits of the card: 建设银行(1234). */
export function cardLabel({ bank_name, bankAccountNumber }: NamedCard): string {
  const end = String(bankAccountNumber ?? '').slice(-4)
  return end ? `${bank_name}(${end})` : bank_name
}

/** Returns the first and last four digits of a card number: 6222****1234. */
export function maskCardNumber(bankAccountNumber: string | number | null | undefined): string {
  const number = String(bankAccountNumber ?? '')
  return `${number.slice(0, 4)}****${number.slice(-4)}`
}
