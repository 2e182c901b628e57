import type { Token } from 'markdown-it'
import { h, type VNode } from 'vue'
import Picture from '../../common/picture.vue'
import { shrinkToFitHooks } from './shrink_to_fit'

type Child = VNode | string

// Formulas and charts bring their own programs, which are loaded when there is one.
const drawFormula = async ({ el }: VNode) => (await import('./formula')).drawFormula(el as HTMLElement)
const charts = new WeakMap<object, () => void>()
const drawChart = async ({ el }: VNode) => charts.set(el!, (await import('./chart')).drawChart(el as HTMLElement))
const endChart = ({ el }: VNode) => charts.get(el!)?.()

/**
 * Turns markdown that has been read into elements. No part of the text is ever taken for markup: these are all the
 * elements and attributes that there can be, and an address has passed `validateLink`. As the text grows, what stands
 * is left alone.
 */
export function renderTokens(tokens: Token[]): Child[] {
  const open: { start?: number; children: Child[] }[] = [{ children: [] }]
  tokens.forEach((token, n) => {
    if (token.nesting > 0) open.push({ start: n, children: [] })
    else if (token.nesting === 0) open.at(-1)!.children.push(...leaf(token))
    else {
      const { start, children } = open.pop()!
      open.at(-1)!.children.push(...around(tokens[start!]!, children, tokens[start! + 1]!.content))
    }
  })
  return open[0]!.children
}

const attribute = (token: Token, name: string) => token.attrGet(name)?.toString()

/** A name or a figure stays in one line of a table; a sentence may break. */
const SHORT = 16

function around(token: Token, children: Child[], words: string): Child[] {
  const { tag, hidden } = token
  if (hidden) return children // a paragraph in a list without blank lines
  if (tag === 'a') return [h('a', { href: attribute(token, 'href') }, children)]
  if (tag === 'ol') return [h('ol', { start: attribute(token, 'start') }, children)]
  if (tag === 'table') return [h('div', { 'data-table': '', ...shrinkToFitHooks }, [h('table', children)])]
  if (tag !== 'th' && tag !== 'td') return [h(tag, children)]
  const [, align] = /text-align:(\w+)/.exec(attribute(token, 'style') ?? '') ?? []
  const nowrap = words.replace(/[*`]/g, '').length <= SHORT ? '' : undefined
  return [h(tag, { align, nowrap }, children)]
}

function leaf(token: Token): Child[] {
  const { type, content } = token
  if (type === 'inline') return renderTokens(token.children ?? [])
  if (type === 'softbreak' || type === 'hardbreak') return [h('br')]
  if (type === 'hr') return [h('hr')]
  if (type === 'code_inline') return [h('code', content)]
  if (type === 'image') return [h(Picture, { src: attribute(token, 'src'), alt: content })]
  // Formulas and charts are drawn over their source: another source is another element.
  if (type === 'formula')
    return [h('span', { key: content, 'data-formula': token.markup, onVnodeMounted: drawFormula }, content)]
  // A chart is a block of code in the language "echarts": its options as JSON.
  if (token.info.trim() === 'echarts') {
    const hooks = { onVnodeMounted: drawChart, onVnodeBeforeUnmount: endChart }
    return [h('div', { key: content, 'data-chart': '', ...hooks }, content)]
  }
  if (type === 'fence' || type === 'code_block') return [h('pre', shrinkToFitHooks, [h('code', content)])]
  return [content]
}
