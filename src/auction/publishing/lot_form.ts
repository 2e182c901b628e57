import { $counter } from '../../common/money'

/** Draft or prices record of a lot, as the servers store it. Fields unknown to the editor are sent back unchanged. */
export type LotRecordFields = Record<string, unknown>

/** Initial prices record of a lot, used if the servers have none yet. */
export const NO_PRICES: LotRecordFields = {
  is_unit_price: 0,
  amount_goods: 0,
  amount_quantifier: '',
  money_unit: 0,
  money_start: 0,
  money_step: 0,
  money_deposit: 0,
  money_top: 0,
  delay_times: '',
  dura_auction: '',
  id_goods_revision: 0,
}

/**
 * Returns an empty form for a lot. All values are texts; a missing value is an empty text. Amounts are in units of
 * their currency, such as "1.5", while the servers store 1/1,000 units (1500).
 */
export const newLotForm = () => ({
  name_goods: '',
  catelog_goods: '',
  is_green: '',
  has_tax: '',
  type_delivery: '',
  id_division: '',
  day_duration_deal: '',
  is_unit_price: '0',
  amount_goods: '',
  amount_quantifier: '',
  money_unit: '',
  money_start: '',
  money_step: '',
  money_deposit: '',
})
export type LotForm = ReturnType<typeof newLotForm>

const text = (given: unknown) => String(given ?? '')
/** Converts a field to text. The servers store 0 for a missing value, which becomes an empty text. */
const textUnlessZero = (given: unknown) => (Number(given) ? text(given) : '')
const amount = (thousandths: unknown) => textUnlessZero($counter.numToFixed(Number(thousandths), 1_000, 3))

export const draftToForm = (draft: LotRecordFields) => ({
  name_goods: text(draft.name_goods),
  catelog_goods: text(draft.catelog_goods),
  is_green: text(draft.is_green),
  has_tax: text(draft.has_tax),
  type_delivery: textUnlessZero(draft.type_delivery),
  id_division: textUnlessZero(draft.id_division),
  day_duration_deal: text(draft.day_duration_deal),
})

export const pricesToForm = (prices: LotRecordFields) => ({
  is_unit_price: Number(prices.is_unit_price) === 1 ? '1' : '0',
  amount_goods: Number(prices.is_unit_price) === 1 ? textUnlessZero(prices.amount_goods) : '',
  amount_quantifier: text(prices.amount_quantifier),
  money_unit: textUnlessZero(prices.money_unit),
  money_start: amount(prices.money_start),
  money_step: amount(prices.money_step),
  money_deposit: amount(prices.money_deposit),
})

/** Converts the text of a field to a number. An empty text stays empty. */
const number = (given: string) => given && Number(given)

export const formToDraft = (stored: LotRecordFields, form: LotForm): LotRecordFields => ({
  ...stored,
  name_goods: form.name_goods.trim(),
  catelog_goods: form.catelog_goods,
  is_green: number(form.is_green),
  has_tax: number(form.has_tax),
  type_delivery: Number(form.type_delivery),
  id_division: form.id_division,
  day_duration_deal: number(form.day_duration_deal),
})

export const formToPrices = (stored: LotRecordFields, form: LotForm): LotRecordFields => ({
  ...stored,
  is_unit_price: Number(form.is_unit_price),
  amount_goods: Number(form.amount_goods) || 0,
  amount_quantifier: form.amount_quantifier,
  money_unit: Number(form.money_unit),
  money_start: $counter.numPrecision(form.money_start, 1_000),
  money_step: $counter.numPrecision(form.money_step, 1_000),
  money_deposit: $counter.numPrecision(form.money_deposit, 1_000),
})
