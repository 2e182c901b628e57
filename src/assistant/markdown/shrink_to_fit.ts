import type { VNode } from 'vue'

/** The smallest scale at which a table or a formula is still readable. */
const MIN_SCALE = 0.78

let watcher: ResizeObserver | undefined
function createWatcher(): ResizeObserver {
  // Formulas get wider when their fonts have loaded. The observer doesn't notice that, because it watches the element
  // around the formula, whose size stays the same.
  document.fonts.addEventListener('loadingdone', () => document.querySelectorAll('[data-formula=block]').forEach(fit))
  return new ResizeObserver((entries) => entries.forEach(({ target }) => fit(target)))
}

/**
 * Shrinks a table or formula that is slightly too wide. One that is much too wide scrolls sideways, and its edge fades
 * while there is more to see, because a cut-off number must never look complete.
 */
export function shrinkToFit(element: HTMLElement): void {
  watcher ??= createWatcher()
  watcher.observe(element)
  element.addEventListener('scroll', () => fade(element), { passive: true })
}

/** Vue hooks that apply `shrinkToFit` to an element as long as it is mounted. */
export const shrinkToFitHooks = {
  onVnodeMounted: ({ el }: VNode) => shrinkToFit(el as HTMLElement),
  onVnodeBeforeUnmount: ({ el }: VNode) => watcher?.unobserve(el as HTMLElement),
}

function fit(element: Element): void {
  const inner = element.firstElementChild as HTMLElement | null
  if (!inner || !element.clientWidth) return
  inner.style.zoom = ''
  const part = element.clientWidth / element.scrollWidth
  if (part < 1 && part > MIN_SCALE) inner.style.zoom = (part - 0.005).toFixed(3)
  fade(element)
}

function fade(element: Element): void {
  const { scrollLeft, clientWidth, scrollWidth } = element
  element.classList.toggle('more', scrollWidth - clientWidth - scrollLeft > 1)
}
