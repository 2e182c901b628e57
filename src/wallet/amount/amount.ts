import type { Rule } from '../../common/form'
import { $counter, moneyText } from '../../common/money'

/** Accepts amounts from 0.01 to 99,999,999.99 yuan. */
export const AMOUNT_RULE: Rule = {
  missing: '请输入金额',
  fits: /^(?!0(\.0+)?$)(0|[1-9]\d{0,7})(\.\d{1,2})?$/,
  wrong: '请输入正确的金额',
}

export const yuanToFen = (typed: string): number => $counter.numToFixed(typed, 0.01, 0)

/** Formats an amount as yuan: 1234 fen becomes "12.34". */
export const inYuan = (fen: number): string => moneyText(fen, { unit: 'fen' })
