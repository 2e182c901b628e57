import { moneyText, normalizeAmount } from '../../common/money'
import type { AuctionTerms } from '../lot/record'

/** All prices here are thousandths of the lot's currency, and whole. */
type Rules = Pick<AuctionTerms, 'money_start' | 'money_step' | 'is_unit_price' | 'amount_goods'>

const MOST = 10_000_000_000_000

/** A typed price; nothing when it is no decimal number. One that is finer than a thousandth lies between two of them. */
export function parsePrice(typed: string): number | undefined {
  const [, whole = '', rest = ''] = /^(\d*)\.?(\d*)$/.exec(normalizeAmount(typed)) ?? []
  if (!whole && !rest) return undefined
  // Digit by digit, because 64.1 * 1000 is less than 64100.
  return Number(whole + rest.slice(0, 3).padEnd(3, '0')) + (/[1-9]/.test(rest.slice(3)) ? 0.5 : 0)
}

/** A price as it is typed. */
export const formatPrice = (price: number): string => moneyText(price, { unit: 'milli' })

/** Why a price can't be offered, when `current` leads; 0 stands for no bid yet. */
export function bidError(price: number, current: number, rules: Rules): string | undefined {
  const { money_start, money_step, is_unit_price, amount_goods } = rules
  if (!current && price !== money_start) return '首次出价必须为底价'
  if (price <= current) return '出价必须高于当前价'
  if (price < money_start) return '出价必须高于底价'
  if ((price - money_start) % money_step > 0)
    return `请按加价幅度出价，每次加价必须是${formatPrice(money_step)}元的整数倍`
  if (price >= MOST || (is_unit_price && price * amount_goods >= MOST)) return '最高报价不能超过100亿'
  return undefined
}

/** The least that can be offered next. */
export const nextPrice = (current: number, { money_start, money_step }: Rules): number =>
  current ? current + money_step : money_start

/** One step less, unless that would fall below the floor, or the price no longer leads. */
export function lowerBid(price: number, current: number, { money_start, money_step }: Rules): number {
  const less = price - money_step
  return price > current && less >= money_start ? less : price
}

/** One step more. Before the first bid that is the floor, whatever was typed. */
export const raiseBid = (price: number | undefined, current: number, rules: Rules): number =>
  current && price ? price + rules.money_step : nextPrice(current, rules)
