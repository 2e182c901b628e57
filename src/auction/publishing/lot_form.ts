import { $counter } from '../../common/money'

/** One of the two halves in which a lot is kept. What the editor doesn't know of it goes back as it came. */
export type LotRecordFields = Record<string, unknown>

/** How a lot starts of which the servers know no prices yet. */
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
 * What stands in the fields, all of it as text, and nothing where nothing was given. Amounts are in yuan or whatever
 * `money_unit` says, not in thousandths.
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
/** Of what 0 means that there is none. */
const some = (given: unknown) => (Number(given) ? text(given) : '')
const amount = (thousandths: unknown) => some($counter.numToFixed(Number(thousandths), 1_000, 3))

export const draftToForm = (draft: LotRecordFields) => ({
  name_goods: text(draft.name_goods),
  catelog_goods: text(draft.catelog_goods),
  is_green: text(draft.is_green),
  has_tax: text(draft.has_tax),
  type_delivery: some(draft.type_delivery),
  id_division: some(draft.id_division),
  day_duration_deal: text(draft.day_duration_deal),
})

export const pricesToForm = (prices: LotRecordFields) => ({
  is_unit_price: Number(prices.is_unit_price) === 1 ? '1' : '0',
  amount_goods: Number(prices.is_unit_price) === 1 ? some(prices.amount_goods) : '',
  amount_quantifier: text(prices.amount_quantifier),
  money_unit: some(prices.money_unit),
  money_start: amount(prices.money_start),
  money_step: amount(prices.money_step),
  money_deposit: amount(prices.money_deposit),
})

/** What was not given stays the empty text. */
const number = (given: string) => given && Number(given)

export const formToDraft = (read: LotRecordFields, written: LotForm): LotRecordFields => ({
  ...read,
  name_goods: written.name_goods.trim(),
  catelog_goods: written.catelog_goods,
  is_green: number(written.is_green),
  has_tax: number(written.has_tax),
  type_delivery: Number(written.type_delivery),
  id_division: written.id_division,
  day_duration_deal: number(written.day_duration_deal),
})

export const formToPrices = (read: LotRecordFields, written: LotForm): LotRecordFields => ({
  ...read,
  is_unit_price: Number(written.is_unit_price),
  amount_goods: Number(written.amount_goods) || 0,
  amount_quantifier: written.amount_quantifier,
  money_unit: Number(written.money_unit),
  money_start: $counter.numPrecision(written.money_start, 1_000),
  money_step: $counter.numPrecision(written.money_step, 1_000),
  money_deposit: $counter.numPrecision(written.money_deposit, 1_000),
})
