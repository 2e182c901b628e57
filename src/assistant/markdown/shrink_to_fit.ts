import type { VNode } from 'vue'

/** As small as a table or a formula may become to be seen whole. */
const LEAST = 0.78

let watcher: ResizeObserver | undefined
function watching(): ResizeObserver {
  // A formula grows once its letters have come, but not its place in the line.
  document.fonts.addEventListener('loadingdone', () => document.querySelectorAll('[data-formula=block]').forEach(fit))
  return new ResizeObserver((entries) => entries.forEach(({ target }) => fit(target)))
}

/**
 * For what may be wider than its line: it is shrunk when it nearly fits, and otherwise moves sideways, with an edge that
 * fades while more lies behind it. A figure that is cut must never look like a whole one.
 */
export function shrinkToFit(element: HTMLElement): void {
  watcher ??= watching()
  watcher.observe(element)
  element.addEventListener('scroll', () => fade(element), { passive: true })
}

/** The same as hooks of an element that Vue draws. */
export const shrinkToFitHooks = {
  onVnodeMounted: ({ el }: VNode) => shrinkToFit(el as HTMLElement),
  onVnodeBeforeUnmount: ({ el }: VNode) => watcher?.unobserve(el as HTMLElement),
}

function fit(element: Element): void {
  const inner = element.firstElementChild as HTMLElement | null
  if (!inner || !element.clientWidth) return
  inner.style.zoom = ''
  const part = element.clientWidth / element.scrollWidth
  if (part < 1 && part > LEAST) inner.style.zoom = (part - 0.005).toFixed(3)
  fade(element)
}

function fade(element: Element): void {
  const { scrollLeft, clientWidth, scrollWidth } = element
  element.classList.toggle('more', scrollWidth - clientWidth - scrollLeft > 1)
}
