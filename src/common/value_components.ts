import { type FunctionalComponent, h, type PropType, type VNodeProps } from 'vue'
import { type Amount, type MoneyFormat, moneyText } from './money'

// These components are functions because a template would put a space between label and value.

/** A label and its value, for a `.facts` list: `<LabelledValue label="品牌：" :value="brand" />`. */
export const LabelledValue: FunctionalComponent<{ label: string; value?: string | number }> = ({ label, value }) =>
  h('span', [h('i', label), value])
LabelledValue.props = ['label', 'value']

/**
 * A line of an `.amounts` list: `<LabelledLine label="交期" :value="days" />`. If the value is more than a text, put it into
 * the slot as one element.
 */
export const LabelledLine: FunctionalComponent<VNodeProps & { label: string; value?: string | number }> = (
  { label, value },
  { slots },
) => h('p', [h('span', label), slots.default?.() ?? h('span', value)])
LabelledLine.props = ['label', 'value']

interface MoneyProps extends MoneyFormat {
  of: Amount
  /** The currency sign: "￥", "¥", "$" … */
  sign?: string
  /** Shows a "+" before positive amounts. */
  plus?: boolean
  /** Shows the decimals in a smaller size. */
  small?: boolean
}

/**
 * Shows an amount of money. The amount never wraps or gets cut off, and its digits align with those in other rows. With the
 * class `price` it is orange with a small currency sign; otherwise it looks like the text around it.
 *
 *     <Money class="price" sign="￥" :of="order.money_order" unit="fen" />
 */
export const Money: FunctionalComponent<MoneyProps> = ({ of, sign, plus, small, ...written }) => {
  const text = moneyText(of, written)
  if (text === '-') return h('span', { class: 'money' }, text)
  const [, minus, whole, rest] = /^(-?)([^.]+)(.*)$/.exec(text)!
  const lead = minus || (plus && Number(of) > 0 ? '+' : '')
  return h('span', { class: 'money' }, [
    lead,
    sign && h('small', { class: ['sign', { yen: sign === '￥' }] }, sign),
    whole,
    small && rest ? h('small', rest) : rest,
  ])
}
Money.props = {
  of: [Number, String],
  unit: { type: String as PropType<MoneyFormat['unit']>, required: true },
  decimals: Number,
  grouped: Boolean,
  sign: String,
  plus: Boolean,
  small: Boolean,
}
