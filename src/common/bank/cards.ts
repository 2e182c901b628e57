import type { Answer } from '../../shell/server'
import { askCards, type BankCard, type NamedCard } from './api'

/** Only these can pay, or be paid to. */
export const boundOf = <Card extends BankCard>(cards: Card[]): Card[] =>
  cards.filter(({ status }) => String(status) === '30')

export async function askBoundCards(): Promise<Answer<NamedCard[]> | undefined> {
  const answer = await askCards()
  return answer && { ...answer, data: answer.data && boundOf(answer.data) }
}

/** 建设银行(1234) */
export function shortName({ bank_name, bankAccountNumber }: NamedCard): string {
  const end = String(bankAccountNumber ?? '').slice(-4)
  return end ? `${bank_name}(${end})` : bank_name
}

/** 6222****1234 */
export function masked(bankAccountNumber: string | number | null | undefined): string {
  const number = String(bankAccountNumber ?? '')
  return `${number.slice(0, 4)}****${number.slice(-4)}`
}
