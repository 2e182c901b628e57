import { type FunctionalComponent, h, type PropType, type VNodeProps } from 'vue'
import { type Amount, type MoneyFormat, moneyText } from './money'

// Written as functions because a template would put a blank between the two.

/** A value behind its label, in a `.facts` list: `<Fact label="品牌：" :value="brand" />`. */
export const LabelledValue: FunctionalComponent<{ label: string; value?: string | number }> = ({ label, value }) =>
  h('span', [h('i', label), value])
LabelledValue.props = ['label', 'value']

/** A line of `.amounts`: `<Line label="交期" :value="days" />`. What is more than text stands in its slot, as one element. */
export const LabelledLine: FunctionalComponent<VNodeProps & { label: string; value?: string | number }> = (
  { label, value },
  { slots },
) => h('p', [h('span', label), slots.default?.() ?? h('span', value)])
LabelledLine.props = ['label', 'value']

interface MoneyProps extends MoneyFormat {
  of: Amount
  /** "￥", "¥", "$" … */
  sign?: string
  /** "+" before what came in. */
  plus?: boolean
  /** The decimals step back behind the yuan. */
  small?: boolean
}

/**
 * Money, everywhere: `<Money class="price" sign="￥" :of="order.money_order" unit="fen" />`. Its figure is never cut, and
 * stands in columns with others. Orange and with a small sign as a `.price`, otherwise like the text around it.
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
