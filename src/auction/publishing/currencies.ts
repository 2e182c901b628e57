import { settings } from '../../settings'

/**
 * Names of the currencies with the codes 1 to 4 (`money_unit`). `offered`: name in the list of choices. `chosen`: name
 * in the form, if it differs.
 */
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

/** Returns how many yuan one unit of the currency is worth. */
export const rateOf = (money_unit: number): number | undefined => settings.exchangeRates[money_unit - 1]
