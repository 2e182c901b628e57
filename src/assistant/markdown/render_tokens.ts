import type { Token } from 'markdown-it'
import { h, type VNode } from 'vue'
import Picture from '../../common/picture.vue'
import { shrinkToFitHooks } from './shrink_to_fit'

type Child = VNode | string

// Formulas and charts need large libraries, which are loaded only when a text contains a formula or a chart.
const drawFormula = async ({ el }: VNode) => (await import('./formula')).drawFormula(el as HTMLElement)
const charts = new WeakMap<object, () => void>()
const drawChart = async ({ el }: VNode) => charts.set(el!, (await import('./chart')).drawChart(el as HTMLElement))
const endChart = ({ el }: VNode) => charts.get(el!)?.()

/**
 * Converts markdown tokens to Vue elements. This is safe for untrusted text: only the elements and attributes in this
 * file can occur, text is never parsed as HTML, and all URLs have passed `validateLink`.
 */
export function renderTokens(tokens: Token[]): Child[] {
  const open: { start?: number; children: Child[] }[] = [{ children: [] }]
  tokens.forEach((token, n) => {
    if (token.nesting > 0) open.push({ start: n, children: [] })
    else if (token.nesting === 0) open.at(-1)!.children.push(...renderLeaf(token))
    else {
      const { start, children } = open.pop()!
      open.at(-1)!.children.push(...renderContainer(tokens[start!]!, children, tokens[start! + 1]!.content))
    }
  })
  return open[0]!.children
}

const attribute = (token: Token, name: string) => token.attrGet(name)?.toString()

/** Table cells up to this length don't wrap, so that part numbers and prices stay on one line. */
const MAX_NOWRAP_LENGTH = 16

function renderContainer(token: Token, children: Child[], text: string): Child[] {
  const { tag, hidden } = token
  if (hidden) return children // list items without blank lines between them need no <p>
  if (tag === 'a') return [h('a', { href: attribute(token, 'href') }, children)]
  if (tag === 'ol') return [h('ol', { start: attribute(token, 'start') }, children)]
  if (tag === 'table') return [h('div', { 'data-table': '', ...shrinkToFitHooks }, [h('table', children)])]
  if (tag !== 'th' && tag !== 'td') return [h(tag, children)]
  const [, align] = /text-align:(\w+)/.exec(attribute(token, 'style') ?? '') ?? []
  const nowrap = text.replace(/[*`]/g, '').length <= MAX_NOWRAP_LENGTH ? '' : undefined
  return [h(tag, { align, nowrap }, children)]
}

function renderLeaf(token: Token): Child[] {
  const { type, content } = token
  if (type === 'inline') return renderTokens(token.children ?? [])
  if (type === 'softbreak' || type === 'hardbreak') return [h('br')]
  if (type === 'hr') return [h('hr')]
  if (type === 'code_inline') return [h('code', content)]
  if (type === 'image') return [h(Picture, { src: attribute(token, 'src'), alt: content })]
  // A formula or chart replaces its source in the element. The key makes Vue create a new element for a new source.
  if (type === 'formula')
    return [h('span', { key: content, 'data-formula': token.markup, onVnodeMounted: drawFormula }, content)]
  // A chart is a code block in the language "echarts". It contains the chart's options as JSON.
  if (token.info.trim() === 'echarts') {
    const hooks = { onVnodeMounted: drawChart, onVnodeBeforeUnmount: endChart }
    return [h('div', { key: content, 'data-chart': '', ...hooks }, content)]
  }
  if (type === 'fence' || type === 'code_block') return [h('pre', shrinkToFitHooks, [h('code', content)])]
  return [content]
}
