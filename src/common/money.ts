/**
 * Converts amounts between yuan and the integers that the servers use, and formats them. The decimal point is moved in the
 * amount's text, because multiplying could lose a fen: `1.15 * 100` is 114.99999999999999.
 */

/** Moves the decimal point of a number to the right, or to the left if `places` is negative, without rounding errors. */
function shift(value: number, places: number): number {
  const [digits, exponent = '0'] = String(value).split('e')
  return Number(`${digits}e${Number(exponent) + places}`)
}

const placesOf = (power: number) => Math.round(Math.log10(power))

/** Rounds to a number of decimals; halves are rounded up. */
const round = (value: number, decimals: number) => shift(Math.round(shift(value, decimals)), -decimals)

export const $counter = {
  /** Converts an integer from the server to yuan, rounded: 1234500 becomes 123.45. `divisor`: units per yuan. */
  numToFixed: (value?: number | string | null, divisor = 10_000, decimals = 4): number =>
    round(shift(Number(value) || 0, -placesOf(divisor)), decimals),

  /**
   * Converts a price in yuan to an integer for the server, with `multiplier` units per yuan. Truncates the decimals, but
   * first adds 0.1 unit, so that an inexact `value` that gives 2899.9999 units becomes 2900 and not 2899.
   */
  numPrecision: (value: number | string | null | undefined, multiplier: number): number =>
    Math.trunc(shift(Number(value) || 0, placesOf(multiplier)) + 0.1),

  /**
   * Truncates a price to as many decimals as `multiplier` has zeros. As in `numPrecision`, a price just below the next step
   * is rounded up: with `multiplier` 100, 1.239 becomes 1.24.
   */
  handleNum: (value: number | string | null | undefined, multiplier: number): number =>
    shift($counter.numPrecision(value, multiplier), -placesOf(multiplier)),

  /**
   * Truncates a price to as many decimals as `multiplier` has zeros. Unlike `handleNum`, never rounds up: with `multiplier`
   * 100, 1.239 becomes 1.23.
   */
  handlePoint: (value: number | string | null | undefined, multiplier: number): number =>
    shift(Math.trunc(shift(Number(value) || 0, placesOf(multiplier))), -placesOf(multiplier)),
}

/**
 * Turns a typed amount or quantity into plain digits: "￥1,200.5元" becomes "1200.5", and "7。36" becomes "7.36". Returns
 * text that isn't a number unchanged, so that the form can report an error instead of sending 0.
 *
 * "0,125" becomes "0.125": in some regions, the number pad of iPhones has a comma and no point.
 */
export function normalizeAmount(text: string): string {
  const [, sign = '', whole = '', rest = ''] =
    /^(?:¥|(?:HK|NT)?\$)?(-?)(\d{1,3}(?:,\d{3})+|\d*)(?:[.。](\d*))?[元个]?$/.exec(
      text.normalize('NFKC').replace(/\s/g, '').replace(/\b0,/, '0.'),
    ) ?? []
  return whole || rest ? `${sign}${whole.replaceAll(',', '') || 0}${rest && `.${rest}`}` : text
}

/** Returns price × quantity in yuan, truncated to whole fen (two decimals). */
export const lineTotal = (price: number, quantity: number): number =>
  $counter.handlePoint($counter.handleNum(price * quantity, 10_000), 100)

/** Formats an amount in yuan with two decimals: 12 becomes "12.00". */
export const yuanText = (amount?: number | string | null): string => $counter.numToFixed(amount, 1, 2).toFixed(2)

/** Formats an amount with thousands separators and a fixed number of decimals. But 0 becomes the number 0, not "0.00". */
function grouped(amount: number, decimals: number): string | 0 {
  if (!amount) return 0
  const [whole, rest = ''] = String(round(amount, decimals)).split('.')
  return `${whole!.replace(/\B(?=(\d{3})+$)/g, ',')}.${rest.padEnd(decimals, '0')}`
}

const decimalsOf = (given: number | undefined, most: number, otherwise: number) =>
  given !== undefined && given >= 1 && given <= most ? given : otherwise

/** Converts 1/1,000 yuan to yuan and formats the amount, by default with three decimals: 1234567 becomes "1,234.567". */
export const toThousand = (amount?: number | string | null, decimals?: number): string | 0 =>
  grouped(shift(Number(amount) || 0, -3), decimalsOf(decimals, 20, 3))

/** Formats an amount like `toThousand`. The only difference is the upper limit of `decimals`: 30 instead of 20. */
export const toThousandfen = (amount?: number | string | null, decimals?: number): string | 0 =>
  grouped(shift(Number(amount) || 0, -3), decimalsOf(decimals, 30, 3))

/** Formats an amount in yuan, by default with two decimals: 1234.5 becomes "1,234.50". */
export const changeNum = (amount?: number | string | null, decimals?: number): string | 0 =>
  grouped(Number(amount) || 0, decimalsOf(decimals, 20, 2))

/**
 * The units of amounts. Component prices use `price` (1/10,000 yuan); coins, bids and store fees use `milli` (1/1,000
 * yuan); the bank uses `fen` (1/100 yuan); typed or calculated amounts are in `yuan`.
 *
 * `divisor`: units per yuan. `exact`: decimals to round to. `always`: decimals to show even if they are zeros.
 */
const UNITS = {
  price: { divisor: 10_000, exact: 4, always: 0 },
  milli: { divisor: 1_000, exact: 3, always: 0 },
  fen: { divisor: 100, exact: 2, always: 2 },
  yuan: { divisor: 1, exact: 2, always: 2 },
}

export type Amount = number | string | null | undefined

export interface MoneyFormat {
  unit: keyof typeof UNITS
  /** The minimum number of decimals: 2 shows 1.5 as "1.50", but 1.234 in full. */
  decimals?: number
  /** Adds thousands separators and shows exactly `decimals` decimals, by default three, as the auction screens do. */
  grouped?: boolean
}

/** Converts an amount from `unit` to yuan and formats it. Returns "-" for an unknown amount, which mustn't look like 0. */
export function moneyText(amount: Amount, { unit, decimals, grouped: inThrees }: MoneyFormat): string {
  if (amount === null || amount === undefined || amount === '' || Number.isNaN(Number(amount))) return '-'
  const { divisor, exact, always } = UNITS[unit]
  const value = $counter.numToFixed(amount, divisor, exact)
  if (inThrees) return String(grouped(value, decimals ?? 3))
  const [whole, rest = ''] = String(value).split('.')
  const shown = rest.padEnd(decimals ?? always, '0')
  return shown ? `${whole}.${shown}` : whole!
}

export const money_unit = (code: number | string): string => ['¥', '¥', '$', 'HK$', 'NT$'][Number(code)] ?? ''
