import { $counter } from '../../common/money'
import { rateOf } from './currencies'
import type { LotForm } from './lot_form'

/** Returns the number in a field's text; NaN if the text is empty or anything but a plain decimal number. */
export const parseNumber = (text: string): number => (/^(\d+\.?\d*|\.\d+)$/.test(text) ? Number(text) : NaN)

export const decimalsOf = (text: string): number => text.split('.')[1]?.length ?? 0

const units = (amount: number | string, power: number) => BigInt($counter.numPrecision(amount, power))

/**
 * Calculates the bid increment (1 % of the starting price) and the deposit (10 % of the price of the whole lot, rounded
 * up to whole yuan). Uses BigInt, because a number would lose digits of large amounts.
 */
export function suggestDepositAndStep({ money_start, amount_goods, money_unit }: LotForm): Partial<LotForm> {
  const price = parseNumber(money_start)
  if (!(price > 0)) return {}
  const money_step = $counter.numToFixed(price, 100, 3).toFixed(3)
  const rate = rateOf(Number(money_unit))
  if (!rate) return { money_step }

  const pieces = parseNumber(amount_goods) > 0 ? units(amount_goods, 100) : 100n
  const total = (units(price, 1_000) * pieces + 50n) / 100n // in 1/1,000 of the currency, rounded half up
  const yuan = 10n * 1_000n * 1_000_000n
  const deposit = (total * units(rate, 1_000_000) + yuan - 1n) / yuan
  return { money_step, money_deposit: String(deposit) }
}
