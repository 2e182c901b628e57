import type { Directive } from 'vue'
import { resetTapGuard } from './tap_guard'

const LONG = 450
const STILL = 10

interface Held extends HTMLElement {
  held?: (element: HTMLElement) => void
}

/** `v-hold="run"`: pressed for a while without moving. The tap that would follow is swallowed. */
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
          resetTapGuard() // what opens there can be tapped at once
          element.held?.(element)
        }, LONG)
    })
    element.addEventListener('pointermove', ({ clientX, clientY }) => {
      if (Math.hypot(clientX - from.x, clientY - from.y) > STILL) stop()
    })
    for (const end of ['pointerup', 'pointercancel', 'pointerleave']) element.addEventListener(end, stop)
    element.addEventListener('contextmenu', (event) => event.preventDefault())
  },
  updated(element, { value }) {
    element.held = value
  },
}

/** Whatever has opened under the finger must not take its end for a tap. */
function swallowTap(): void {
  const swallow = (event: Event) => {
    event.preventDefault()
    event.stopPropagation()
  }
  addEventListener('click', swallow, { capture: true, once: true })
  addEventListener('pointerdown', () => removeEventListener('click', swallow, true), { capture: true, once: true })
}
