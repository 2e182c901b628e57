/** Vant controls that are dragged: picker wheels, carousels, rows with hidden buttons, pull-to-refresh lists. */
const DRAGGABLE = '.van-picker-column, .van-swipe, .van-swipe-cell, .van-pull-refresh'
const MIN_DRAG = 8 // in pixels; less is a click

/** Lets a desktop mouse drag Vant controls, which react only to touches: sends them mouse events as touch events. */
export function dragByMouse(): void {
  if (!matchMedia('(pointer: fine)').matches) return
  let from: { target: Element; x: number; y: number } | undefined
  let dragged = false

  function touch(type: string, { clientX, clientY }: MouseEvent): void {
    const finger = { identifier: 0, target: from!.target, clientX, clientY }
    const touches = type === 'touchend' ? [] : [finger]
    const event = new Event(type, { bubbles: true, cancelable: true })
    from!.target.dispatchEvent(Object.assign(event, { touches, targetTouches: touches, changedTouches: [finger] }))
  }

  function end(event: MouseEvent): void {
    if (!from) return
    touch('touchend', event)
    from = undefined
    setTimeout(() => (dragged = false)) // deferred, because a drag ends with a click event, which must be ignored
  }

  addEventListener('mousedown', (event) => {
    const target = event.target as Element
    if (event.button !== 0 || !target.closest(DRAGGABLE) || target.closest('input, textarea')) return
    from = { target, x: event.clientX, y: event.clientY }
    touch('touchstart', event)
  })
  addEventListener('mousemove', (event) => {
    if (!event.buttons) end(event) // the button was released outside the window
    if (!from) return
    dragged ||= Math.hypot(event.clientX - from.x, event.clientY - from.y) > MIN_DRAG
    if (dragged) touch('touchmove', event)
  })
  addEventListener('mouseup', end)
  addEventListener('dragstart', (event) => from && event.preventDefault()) // else the browser drags the picture itself
  addEventListener('click', (event) => dragged && event.stopPropagation(), true)
}
