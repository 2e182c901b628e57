import type { Directive } from 'vue'

const MIN_DRAG_PX = 8
const watchers = new WeakMap<HTMLElement, ResizeObserver>()

/** `v-movable`: lets the user drag the element within its parent. The click that ends a drag is ignored. */
export const vMovable: Directive<HTMLElement> = {
  mounted(element) {
    let at = { x: 0, y: 0 }
    let wanted = at
    let from: { x: number; y: number } | undefined
    let moved = false
    element.style.touchAction = 'none'

    function place(): void {
      const area = element.parentElement!.getBoundingClientRect()
      const here = element.getBoundingClientRect()
      const [left, top] = [here.left - at.x, here.top - at.y]
      at = {
        x: Math.max(area.left - left, Math.min(wanted.x, area.right - left - here.width)),
        y: Math.max(area.top - top, Math.min(wanted.y, area.bottom - top - here.height)),
      }
      element.style.transform = `translate(${at.x}px, ${at.y}px)`
    }

    element.addEventListener('pointerdown', ({ clientX, clientY }) => {
      from = { x: clientX - at.x, y: clientY - at.y }
      moved = false
    })
    element.addEventListener('pointermove', ({ clientX, clientY, pointerId }) => {
      if (!from) return
      const [x, y] = [clientX - from.x, clientY - from.y]
      if (!moved && Math.hypot(x - at.x, y - at.y) < MIN_DRAG_PX) return
      moved = true
      element.setPointerCapture(pointerId)
      wanted = { x, y }
      place()
    })
    for (const end of ['pointerup', 'pointercancel']) element.addEventListener(end, () => (from = undefined))
    element.addEventListener('click', (event) => moved && event.stopImmediatePropagation(), true)

    // Keeps the element inside its parent, which shrinks while the keyboard is open or a text field grows. Moves the
    // element back when the parent grows again.
    const watcher = new ResizeObserver(() => wanted !== at && place())
    watcher.observe(element.parentElement!)
    watchers.set(element, watcher)
  },
  beforeUnmount: (element) => watchers.get(element)?.disconnect(),
}
