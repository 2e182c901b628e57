import type { ApiResponse } from '../../shell/server'
import { askCards, type BankCard, type NamedCard } from './api'

/** Only these can pay, or be paid to. */
export const boundCards = <Card extends BankCard>(cards: Card[]): Card[] =>
  cards.filter(({ status }) => String(status) === '30')

export async function askBoundCards(): Promise<ApiResponse<NamedCard[]> | undefined> {
  const response = await askCards()
  return response && { ...response, data: response.data && boundCards(response.data) }
}

/** 建设银行(1234) */
export function cardLabel({ bank_name, bankAccountNumber }: NamedCard): string {
  const end = String(bankAccountNumber ?? '').slice(-4)
  return end ? `${bank_name}(${end})` : bank_name
}

/** 6222****1234 */
export function maskCardNumber(bankAccountNumber: string | number | null | undefined): string {
  const number = String(bankAccountNumber ?? '')
  return `${number.slice(0, 4)}****${number.slice(-4)}`
}
