import { moneyText, normalizeAmount } from '../../common/money'
import type { AuctionTerms } from '../lot/record'

/** The part of the terms that bids must follow. All prices are whole numbers, in 1/1,000 of the lot's currency. */
type Rules = Pick<AuctionTerms, 'money_start' | 'money_step' | 'is_unit_price' | 'amount_goods'>

const PRICE_LIMIT = 10_000_000_000_000

/**
 * Converts a typed price to 1/1,000 of the currency. Returns undefined if the text isn't a decimal number. A price with
 * more than three decimals isn't rounded: it gets an extra 0.5, so that `bidError` refuses it.
 */
export function parsePrice(typed: string): number | undefined {
  const [, whole = '', rest = ''] = /^(\d*)\.?(\d*)$/.exec(normalizeAmount(typed)) ?? []
  if (!whole && !rest) return undefined
  // Joins the digits as text instead of multiplying, because 64.1 * 1000 is slightly less than 64100.
  return Number(whole + rest.slice(0, 3).padEnd(3, '0')) + (/[1-9]/.test(rest.slice(3)) ? 0.5 : 0)
}

/** Formats a price for the input field, without thousands separators. */
export const formatPrice = (price: number): string => moneyText(price, { unit: 'milli' })

/** Returns the error text for a bid, or undefined if it is valid. `current`: the leading price, 0 if nobody has bid. */
export function bidError(price: number, current: number, rules: Rules): string | undefined {
  const { money_start, money_step, is_unit_price, amount_goods } = rules
  if (!current && price !== money_start) return '首次出价必须为底价'
  if (price <= current) return '出价必须高于当前价'
  if (price < money_start) return '出价必须高于底价'
  if ((price - money_start) % money_step > 0)
    return `请按加价幅度出价，每次加价必须是${formatPrice(money_step)}元的整数倍`
  if (price >= PRICE_LIMIT || (is_unit_price && price * amount_goods >= PRICE_LIMIT)) return '最高报价不能超过100亿'
  return undefined
}

/** Returns the lowest price that the next bid can have. */
export const nextPrice = (current: number, { money_start, money_step }: Rules): number =>
  current ? current + money_step : money_start

/**
 * Lowers a price by one bid step (`money_step`), for the minus button. Returns the price unchanged if it isn't above
 * the leading price, or if the result would be below the starting price.
 */
export function lowerBid(price: number, current: number, { money_start, money_step }: Rules): number {
  const less = price - money_step
  return price > current && less >= money_start ? less : price
}

/** Raises a price by one bid step, for the plus button. Before the first bid, returns the starting price. */
export const raiseBid = (price: number | undefined, current: number, rules: Rules): number =>
  current && price ? price + rules.money_step : nextPrice(current, rules)
