import { type FunctionalComponent, h } from 'vue'

/** The data of one icon from the icon library Lucide: the SVG elements of its drawing. */
interface Drawing {
  node: [tag: string, attributes: Record<string, string>][]
}

/**
 * Replaces Lucide's function of this name (see `vite.config.ts`) to render icons faster. Each icon is one component and
 * one virtual node; Lucide's own function creates two components, and a node for each stroke.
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
