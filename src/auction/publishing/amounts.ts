import { $counter } from '../../common/money'
import { rateOf } from './currencies'
import type { LotForm } from './lot_form'

/** What a field holds as a plain decimal number; NaN for anything else, also for nothing. */
export const parseNumber = (text: string): number => (/^(\d+\.?\d*|\.\d+)$/.test(text) ? Number(text) : NaN)

export const decimalsOf = (text: string): number => text.split('.')[1]?.length ?? 0

const units = (amount: number | string, power: number) => BigInt($counter.numPrecision(amount, power))

/**
 * Step and deposit that go with a price: a hundredth of it, and a tenth of what everything costs, in whole yuan. Reckoned
 * in whole units, which can be more than a number holds exactly.
 */
export function suggestDepositAndStep({ money_start, amount_goods, money_unit }: LotForm): Partial<LotForm> {
  const price = parseNumber(money_start)
  if (!(price > 0)) return {}
  const money_step = $counter.numToFixed(price, 100, 3).toFixed(3)
  const rate = rateOf(Number(money_unit))
  if (!rate) return { money_step }

  const pieces = parseNumber(amount_goods) > 0 ? units(amount_goods, 100) : 100n
  const total = (units(price, 1_000) * pieces + 50n) / 100n // thousandths, the half up
  const yuan = 10n * 1_000n * 1_000_000n
  const deposit = (total * units(rate, 1_000_000) + yuan - 1n) / yuan
  return { money_step, money_deposit: String(deposit) }
}
