import { decimalsOf, parseNumber } from './amounts'
import type { LotForm } from './lot_form'

/** Data of a lot that the checks need: the form, the category's name, and the numbers of pictures and attachments. */
export interface LotToCheck extends LotForm {
  category: string
  pictures: number
  attachments: number
}

type Check = [field: keyof LotToCheck, words: string, fails: (lot: LotToCheck) => boolean]

export const NAME_TOO_SHORT = '请输入不少于5个字符的商品名称'
export const PRICE_TOO_PRECISE = '底价最大精度只能为3位小数'
const PRICE = '底价需为0到100亿的数字'
const STEP = '加价幅度需为0到100亿的数字'
const DEPOSIT = '保证金需为0到100亿的数字'
const DAYS = '交货时限只能包含数字'

export const isShort = (name: string): boolean => name.trim().length < 5

const MOST = 10_000_000_000
const isPrice = (text: string) => parseNumber(text) > 0 && parseNumber(text) < MOST
const byPiece = ({ is_unit_price }: LotForm) => is_unit_price === '1'

const DAYS_ARE_DIGITS: Check = ['day_duration_deal', DAYS, (lot) => /\D/.test(lot.day_duration_deal)]
const STEP_FITS: Check = ['money_step', '加价幅度最大精度只能为3位小数', (lot) => decimalsOf(lot.money_step) > 3]

/** Checks before a lot is submitted for a review or valuation. The seller sees only the first error, in this order. */
const REVIEW: Check[] = [
  ['name_goods', NAME_TOO_SHORT, (lot) => isShort(lot.name_goods)],
  ['money_start', PRICE, (lot) => !isPrice(lot.money_start)],
  ['money_deposit', DEPOSIT, (lot) => !isPrice(lot.money_deposit)],
  ['money_deposit', '保证金必须为整数', (lot) => lot.money_deposit.includes('.')],
  ['money_start', PRICE_TOO_PRECISE, (lot) => decimalsOf(lot.money_start) > 3],
  STEP_FITS,
  ['money_step', STEP, (lot) => !isPrice(lot.money_step) && parseNumber(lot.money_step) !== MOST],
  ['money_unit', '请填写币种', (lot) => !lot.money_unit],
  ['type_delivery', '请选择交货方式', (lot) => !lot.type_delivery],
  ['amount_goods', '请填写商品数量', (lot) => byPiece(lot) && !(parseNumber(lot.amount_goods) > 0)],
  ['amount_goods', '商品数量不可以超过1亿', (lot) => byPiece(lot) && parseNumber(lot.amount_goods) > 99_999_999],
  ['amount_quantifier', '请选择商品数量单位', (lot) => byPiece(lot) && !lot.amount_quantifier],
  ['day_duration_deal', '请输入交货时限，单位为天', (lot) => !lot.day_duration_deal],
  DAYS_ARE_DIGITS,
  ['day_duration_deal', '交货时限不得多于15天', (lot) => Number(lot.day_duration_deal) > 15],
  ['has_tax', '请选择是否含税', (lot) => !['0', '1'].includes(lot.has_tax)],
  ['catelog_goods', '请选择商品分类', (lot) => !lot.category],
  ['pictures', '请至少上传一张商品图片', (lot) => !lot.pictures],
  ['attachments', '请上传物料清单图片', (lot) => !lot.attachments],
  ['id_division', '请选择交货地点', (lot) => !lot.id_division],
]

/** Returns whether a field holds text that isn't a number. Such text must not be sent: the servers would store 0. */
const isInvalidNumber = (text: string) => !!text && Number.isNaN(parseNumber(text))
const PREVIEW: Check[] = [
  ['day_duration_deal', DAYS, (lot) => isInvalidNumber(lot.day_duration_deal)],
  ['amount_goods', '商品数量只能包含数字', (lot) => byPiece(lot) && isInvalidNumber(lot.amount_goods)],
  ['money_start', PRICE, (lot) => isInvalidNumber(lot.money_start)],
  ['money_step', STEP, (lot) => isInvalidNumber(lot.money_step)],
  ['money_deposit', DEPOSIT, (lot) => isInvalidNumber(lot.money_deposit)],
]

/** Checks before a preview (`show`), before saving a draft (`keep`), and before a review or valuation (`review`). */
const CHECKS = { show: PREVIEW, keep: [DAYS_ARE_DIGITS, ...PREVIEW, STEP_FITS], review: REVIEW }
export type CheckPurpose = keyof typeof CHECKS

/** Returns the first check that the lot fails. */
export const lotError = (lot: LotToCheck, to: CheckPurpose): Check | undefined =>
  CHECKS[to].find(([, , fails]) => fails(lot))
