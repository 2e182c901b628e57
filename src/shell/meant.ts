/**
 * The finger hits only what it could have seen. Where it has just tapped, something else may come to lie: at once, or when
 * a slow answer arrives. The next tap there is impatience. So the place of the last tap is watched for a while, and what
 * is new there takes no tap until it has stood still for a moment.
 *
 * New is another control, the same one with other words, and one whose work has just ended, for which its button is
 * `:disabled` meanwhile. Vue keeps elements: what means something else but reads the same needs a `:key`.
 */
const LOOK = 100
const REST = 700 - LOOK / 2 // longer, and taps that were meant get lost
const SHORT = 400 - LOOK / 2 // only the second half of a double tap
const DRUM = 400 // the most between two taps of a finger that drums: it doesn't look at all
const WATCHED = 10_000
const NEAR = 24 // pixels between two taps that mean the same place
const SLIP = 16 // a thumb moves as much while it taps

const CONTROL = 'button, a, input, textarea, label, article, li, [role]' // cards take taps too
/** The field that a tap opens, and the way back, do no harm. */
const SAFE = 'input, textarea, label:has(input, textarea), [aria-label=返回]'
/** What a tap does here is taken back by the next one. */
const FREE = '[role=tab], [role=checkbox], [role=radio], [role=switch], [type=radio], [aria-expanded], .van-swipe'

/** What it had covered could be seen before, and stands there from now on. */
const LEAVING = ':is(.van-popup, .van-overlay)[class*=-leave-active]'

interface Place {
  x: number
  y: number
}
/** The finger that is on the glass, or was last. It is judged once, though a label hands its click on to its field. */
let finger: Place & { at: number; meant?: boolean; done?: boolean }
let place: Place | undefined
let control: Element | undefined
let words = ''
/** When something new was last seen in that place. */
let since = -Infinity
let watching: ReturnType<typeof setInterval> | undefined
let work: MutationObserver | undefined

const apart = (a: Place, b: Place) => Math.hypot(a.x - b.x, a.y - b.y)

/** Figures run by themselves: a time that is left, a quantity, a sum. Those within a part number stay. */
const wordsOf = (element: Element) => `${element.ariaLabel} ${element.textContent}`.replace(/\b\d[\d.,:]*/g, '')

function look(): void {
  const hit = document.elementsFromPoint(place!.x, place!.y).find((one) => !one.closest(LEAVING))
  const now = hit?.closest(CONTROL) ?? hit
  const read = now?.matches('button, a') ? wordsOf(now) : ''
  if (now === control && read === words) return
  since = performance.now()
  if (now !== control) {
    work?.disconnect()
    if (now) work?.observe(now, { attributeFilter: ['disabled', 'aria-disabled'] })
  }
  control = now
  words = read
}

/** What the user has moved or held into place, or gone back to, is no news to him. */
export function forget(): void {
  clearInterval(watching)
  work?.disconnect()
  place = control = watching = undefined
}

function watch({ x, y }: Place): void {
  finger.done = true
  place = { x, y }
  look()
  since = -Infinity
  watching ??= setInterval(() => (performance.now() > finger.at + WATCHED ? forget() : look()), LOOK)
}

function isMeant(target: Element): boolean {
  if (!place || apart(place, finger) > NEAR) return true
  look()
  const hit = target.closest(CONTROL)
  const rest = target.closest(FREE) ? 0 : hit?.matches(SAFE) ? SHORT : REST
  const meant = since <= finger.at - rest
  if (!meant && rest === REST) since = Math.max(since, finger.at + DRUM - REST)
  return meant
}

function tapped(event: MouseEvent): void {
  const target = event.target as Element
  const byFinger = event.detail > 0 // not by key, by a screen reader or by the app
  if (byFinger) finger.meant ??= isMeant(target)
  // Nor does a tap mean a screen that is just sliding away or being covered.
  if ((byFinger && !finger.meant) || target.closest('.screen-leave-active, .screen.under')) {
    event.stopPropagation()
    event.preventDefault()
  } else if (event.type === 'click' && byFinger && !finger.done) watch(event)
}

/** From the first moment on, with native listeners: Vue's own take no tap while the phone's clock has been put back. */
export function onlyMeant(): void {
  finger = { x: 0, y: 0, at: performance.now() }
  work = new MutationObserver(() => (since = performance.now()))
  addEventListener('pointerdown', ({ x, y, timeStamp: at }) => (finger = { x, y, at }), true)
  addEventListener('pointerup', (event) => apart(event, finger) > SLIP && forget(), true)
  addEventListener('pointercancel', forget, true)
  addEventListener('wheel', forget, { capture: true, passive: true })
  addEventListener('mousedown', tapped, true) // a field would open its keyboard already now
  addEventListener('click', tapped, true)
}
