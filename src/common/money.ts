/**
 * Money arrives as whole units and is shown in yuan. Everything here works on numbers as they are written in decimal:
 * `1.15 * 100` is 114.99999999999999, and a fen would be lost.
 */

/** Moves the decimal point, exactly. */
function shift(value: number, places: number): number {
  const [digits, exponent = '0'] = String(value).split('e')
  return Number(`${digits}e${Number(exponent) + places}`)
}

const placesOf = (power: number) => Math.round(Math.log10(power))

/** The nearest number with so many decimals; halfway goes up. */
const round = (value: number, decimals: number) => shift(Math.round(shift(value, decimals)), -decimals)

export const $counter = {
  /** A price or an amount in yuan, without idle zeros: 1234500 is 123.45. */
  numToFixed: (value?: number | string | null, divisor = 10_000, decimals = 4): number =>
    round(shift(Number(value) || 0, -placesOf(divisor)), decimals),

  /** Whole units of a typed price. The added tenth saves a unit that a calculation before has nearly lost. */
  numPrecision: (value: number | string | null | undefined, multiplier: number): number =>
    Math.trunc(shift(Number(value) || 0, placesOf(multiplier)) + 0.1),

  /** Cut to the precision of 1/multiplier, with the same tenth. */
  handleNum: (value: number | string | null | undefined, multiplier: number): number =>
    shift($counter.numPrecision(value, multiplier), -placesOf(multiplier)),

  /** Cut to the precision of 1/multiplier as it stands. */
  handlePoint: (value: number | string | null | undefined, multiplier: number): number =>
    shift(Math.trunc(shift(Number(value) || 0, placesOf(multiplier))), -placesOf(multiplier)),
}

/**
 * An amount or a quantity as people write it, in plain digits: "￥1,200.5元" is "1200.5", and "7。36" is "7.36". What can't be
 * read stays as it stands, for its field to refuse: it must never become 0 by `Number(…) || 0`.
 */
export function normalizeAmount(text: string): string {
  const [, sign = '', whole = '', rest = ''] =
    /^(?:¥|(?:HK|NT)?\$)?(-?)(\d{1,3}(?:,\d{3})+|\d*)(?:[.。](\d*))?[元个]?$/.exec(
      text.normalize('NFKC').replace(/\s/g, ''),
    ) ?? []
  return whole || rest ? `${sign}${whole.replaceAll(',', '') || 0}${rest && `.${rest}`}` : text
}

/** What a quantity costs, in yuan, cut to fen. */
export const lineTotal = (price: number, quantity: number): number =>
  $counter.handlePoint($counter.handleNum(price * quantity, 10_000), 100)

/** An amount in yuan with both its decimals: 12 is "12.00". */
export const yuanText = (amount?: number | string | null): string => $counter.numToFixed(amount, 1, 2).toFixed(2)

/** Grouped in threes with a fixed number of decimals; nothing at all is the number 0. */
function grouped(amount: number, decimals: number): string | 0 {
  if (!amount) return 0
  const [whole, rest = ''] = String(round(amount, decimals)).split('.')
  return `${whole!.replace(/\B(?=(\d{3})+$)/g, ',')}.${rest.padEnd(decimals, '0')}`
}

const decimalsOf = (given: number | undefined, most: number, otherwise: number) =>
  given !== undefined && given >= 1 && given <= most ? given : otherwise

/** An amount in 1/1,000 yuan. */
export const toThousand = (amount?: number | string | null, decimals?: number): string | 0 =>
  grouped(shift(Number(amount) || 0, -3), decimalsOf(decimals, 20, 3))

/** The same, for lists. */
export const toThousandfen = (amount?: number | string | null, decimals?: number): string | 0 =>
  grouped(shift(Number(amount) || 0, -3), decimalsOf(decimals, 30, 3))

/** An amount that is in yuan already. */
export const changeNum = (amount?: number | string | null, decimals?: number): string | 0 =>
  grouped(Number(amount) || 0, decimalsOf(decimals, 20, 2))

/**
 * What amounts are counted in: how many make a yuan, with how many decimals they are exact, and how many of these always
 * stand. Goods have their `price` in 1/10,000 yuan; coins, bids and store fees count in `milli`; the bank counts in `fen`.
 * `yuan` is for what was typed or calculated.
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
  /** How many decimals stand in any case, if only as zeros. None that says something is left out. */
  decimals?: number
  /** Grouped in threes with exactly three decimals, or as many as are given: the auctions' way. */
  grouped?: boolean
}

/** An amount as it is read, in yuan. "-" stands for one that is not known, which is something else than 0. */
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
