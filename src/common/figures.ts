import { type FunctionalComponent, h } from 'vue'

// Written as functions because a template would put a blank between the two.

/** A value behind its label, in a `.facts` list: `<Fact label="品牌：" :value="brand" />`. */
export const Fact: FunctionalComponent<{ label: string; value?: string | number }> = ({ label, value }) =>
  h('span', [h('i', label), value])
Fact.props = ['label', 'value']

/** An amount behind its sign, "￥" or "$". */
export const Price: FunctionalComponent<{ sign: string; value: string | number }> = ({ sign, value }) =>
  h('span', { class: 'price' }, [h('small', { class: { yen: sign === '￥' } }, sign), value])
Price.props = ['sign', 'value']
