import type { Directive } from 'vue'
import { resetTapGuard } from './tap_guard'

const LONG_PRESS_MS = 450
const MAX_MOVE_PX = 10

interface Held extends HTMLElement {
  held?: (element: HTMLElement) => void
}

/** `v-long-press="run"`: calls `run` when the user holds the element still. The click that follows is ignored. */
export const vLongPress: Directive<Held, (element: HTMLElement) => void> = {
  mounted(element, { value }) {
    element.held = value
    Object.assign(element.style, { webkitTouchCallout: 'none', userSelect: 'none', webkitUserSelect: 'none' })
    let timer: ReturnType<typeof setTimeout> | undefined
    let from = { x: 0, y: 0 }
    const stop = () => clearTimeout(timer)

    element.addEventListener('pointerdown', ({ clientX: x, clientY: y, button }) => {
      from = { x, y }
      stop()
      if (button === 0)
        timer = setTimeout(() => {
          swallowTap()
          resetTapGuard() // a menu that now opens under the finger accepts taps at once
          element.held?.(element)
        }, LONG_PRESS_MS)
    })
    element.addEventListener('pointermove', ({ clientX, clientY }) => {
      if (Math.hypot(clientX - from.x, clientY - from.y) > MAX_MOVE_PX) stop()
    })
    for (const end of ['pointerup', 'pointercancel', 'pointerleave']) element.addEventListener(end, stop)
    element.addEventListener('contextmenu', (event) => event.preventDefault())
  },
  updated(element, { value }) {
    element.held = value
  },
}

/** Ignores the click when the user lifts the finger. It would hit whatever has just opened under the finger. */
function swallowTap(): void {
  const swallow = (event: Event) => {
    event.preventDefault()
    event.stopPropagation()
  }
  addEventListener('click', swallow, { capture: true, once: true })
  addEventListener('pointerdown', () => removeEventListener('click', swallow, true), { capture: true, once: true })
}
