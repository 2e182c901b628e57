import { reactive } from 'vue'

/** How far a swipe moves a card to uncover its delete button. Unit: 1/750 of the screen's width. */
const WIDTH = 160
/** Finger movements shorter than this count as a tap. Unit: 1/750 of the screen's width. */
const SLOP = 6

/** Lets the user swipe the cards of a list to the left, one at a time, to uncover the delete button behind a card. */
export function useSwipe() {
  const swipe = reactive({ id: '', offset: 0, moving: false })
  let from = { x: 0, y: 0, offset: 0 }
  let swiped = false

  const unitsOf = (pixels: number) => (pixels * 100) / parseFloat(getComputedStyle(document.documentElement).fontSize)

  function move({ clientX, clientY }: PointerEvent): void {
    const distance = unitsOf(from.x - clientX)
    if (!swipe.moving && (Math.abs(distance) < SLOP || Math.abs(distance) < Math.abs(unitsOf(from.y - clientY)))) return
    swipe.moving = swiped = true
    swipe.offset = Math.min(WIDTH, Math.max(0, from.offset + distance))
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
      swiped = false
      addEventListener('pointermove', move)
      for (const eventName of ['pointerup', 'pointercancel']) addEventListener(eventName, end, { once: true })
    },
    /** Closes a card that was swiped open, if the user taps it. Returns true if the tap must not open the order. */
    consumesTap(id: string): boolean {
      const open = swipe.id === id && swipe.offset > 0
      if (open && !swiped) swipe.offset = 0
      return open || swiped
    },
  }
}
export type Swipe = ReturnType<typeof useSwipe>
