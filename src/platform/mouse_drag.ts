/** What moves under a finger: wheels, carousels, rows with something beside them, lists pulled down. */
const MOVED = '.van-picker-column, .van-swipe, .van-swipe-cell, .van-pull-refresh'
const STILL = 8

/** Vant's controls know only touches. In a desktop window a mouse that drags one of them counts as a finger. */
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
    setTimeout(() => (dragged = false)) // after the click that ends a drag
  }

  addEventListener('mousedown', (event) => {
    const target = event.target as Element
    if (event.button !== 0 || !target.closest(MOVED) || target.closest('input, textarea')) return
    from = { target, x: event.clientX, y: event.clientY }
    touch('touchstart', event)
  })
  addEventListener('mousemove', (event) => {
    if (!event.buttons) end(event) // let go outside of the window
    if (!from) return
    dragged ||= Math.hypot(event.clientX - from.x, event.clientY - from.y) > STILL
    if (dragged) touch('touchmove', event)
  })
  addEventListener('mouseup', end)
  addEventListener('dragstart', (event) => from && event.preventDefault()) // a picture would be carried off
  addEventListener('click', (event) => dragged && event.stopPropagation(), true)
}
