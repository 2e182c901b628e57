import { settings } from '../../settings'

/** What a lot's prices can be counted in, `money_unit` 1 to 4: in the sheet, and in the field. */
const CURRENCIES: [offered: string, chosen?: string][] = [
  ['CNY(人民币)'],
  ['USD(美元)'],
  ['HKD(港元)', 'HKD(港币)'],
  ['TWD(新台币)'],
]
export const offeredCurrencies = CURRENCIES.map(([offered]) => offered)

export function currencyName(money_unit: number): string | undefined {
  const [offered, chosen = offered] = CURRENCIES[money_unit - 1] ?? []
  return chosen
}

/** Yuan for one of it. */
export const rateOf = (money_unit: number): number | undefined => settings.exchangeRates[money_unit - 1]
