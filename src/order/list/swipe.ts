import { reactive } from 'vue'

/** In 1/750 of the screen's width: how far a card moves aside, which is as wide as the button behind it. */
const WIDTH = 160
const SLOP = 6

/** Cards that are drawn aside with a finger, one at a time: `@pointerdown="swipe.start($event, id)"` and so on. */
export function useSwipe() {
  const swipe = reactive({ id: '', offset: 0, moving: false })
  let from = { x: 0, y: 0, offset: 0 }
  let drawn = false

  const unitsOf = (pixels: number) => (pixels * 100) / parseFloat(getComputedStyle(document.documentElement).fontSize)

  function move({ clientX, clientY }: PointerEvent): void {
    const way = unitsOf(from.x - clientX)
    if (!swipe.moving && (Math.abs(way) < SLOP || Math.abs(way) < Math.abs(unitsOf(from.y - clientY)))) return
    swipe.moving = drawn = true
    swipe.offset = Math.min(WIDTH, Math.max(0, from.offset + way))
  }

  function end(): void {
    removeEventListener('pointermove', move)
    swipe.moving = false
    swipe.offset = swipe.offset > WIDTH / 2 ? WIDTH : 0
  }

  return {
    at: swipe,
    start(event: PointerEvent, id: string): void {
      if (!event.isPrimary || event.button) return
      if (swipe.id !== id) Object.assign(swipe, { id, offset: 0 })
      from = { x: event.clientX, y: event.clientY, offset: swipe.offset }
      drawn = false
      addEventListener('pointermove', move)
      for (const over of ['pointerup', 'pointercancel']) addEventListener(over, end, { once: true })
    },
    /** Whether the tap that follows belongs to the drawing, or puts an open card back. */
    consumesTap(id: string): boolean {
      const open = swipe.id === id && swipe.offset > 0
      if (open && !drawn) swipe.offset = 0
      return open || drawn
    },
  }
}
export type Swipe = ReturnType<typeof useSwipe>
