import { type FunctionalComponent, h } from 'vue'

interface Drawing {
  node: [tag: string, attributes: Record<string, string>][]
}

/**
 * What Lucide's icons are made with here (`vite.config.ts`): one node for the whole drawing, while Lucide's own makes two
 * components for each icon and a node for each of its strokes. How it looks is told by `svg.i`.
 */
export default function createLucideIcon({ node }: Drawing): FunctionalComponent {
  const draw = ([tag, attributes]: Drawing['node'][number]) =>
    `<${tag} ${Object.entries(attributes)
      .map(([name, value]) => `${name}="${value}"`)
      .join(' ')}/>`
  let strokes = ''
  const Icon: FunctionalComponent = (_, { attrs }) => {
    strokes ||= node.map(draw).join('')
    const hidden = attrs['aria-label'] ? undefined : 'true'
    return h('svg', { viewBox: '0 0 24 24', 'aria-hidden': hidden, ...attrs, innerHTML: strokes })
  }
  Icon.inheritAttrs = false
  return Icon
}
