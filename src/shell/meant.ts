/**
 * The finger hits only what it could have seen. Where it has just tapped, something else may come to lie: at once, or when
 * a slow answer arrives. The next tap there is impatience. So the place of the last tap is watched for a while, and what
 * is new there takes no tap until it has stood still for a moment.
 *
 * New is another control, the same one with other words, and one whose work has just ended, for which its button is
 * `:disabled` meanwhile. Vue keeps elements: what means something else but reads the same needs a `:key`.
 *
 * Elsewhere a tap can be on its way while the screen changes by itself: by a push message, a poll, a late answer. There it
 * counts at once for what stood in that place before, and for what has come where nothing could be tapped.
 */
const LOOK = 100
const REST = 700 - LOOK / 2 // longer, and taps that were meant get lost
const SHORT = 400 - LOOK / 2 // only the second half of a double tap
const DRUM = 400 // the most between two taps of a finger that drums: it doesn't look at all
const WATCHED = 10_000
const OWN = 1_000 // so long after a touch, what changes is taken for its answer
const KNOWN = 2_000 // so long ago, nobody is still on his way to it
const NEAR = 24 // pixels between two taps that mean the same place
const SLIP = 16 // a thumb moves as much while it taps

const CONTROL = 'button, a, input, textarea, label, article, li, [role]' // cards take taps too
/** What is tapped on purpose. Most cards and rows can't be tapped, and the others only open something. */
const BUTTON = 'button, a, input, textarea, label'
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

/** What could be tapped, where, and by which words; and when the screen has changed after that. */
interface Sight {
  stood: Map<Element, { box: DOMRect; words: string }>
  until: number
}
let sights: Sight[] = []
let looking: ReturnType<typeof setTimeout> | undefined
/** When the user has last done something, and how many of his taps are still at work: he waits for what comes of them. */
let acted = 0
let works = 0
/** What he has opened is still on its way. */
let loads = false

const apart = (a: Place, b: Place) => Math.hypot(a.x - b.x, a.y - b.y)

/** Figures run by themselves: a time that is left, a quantity, a sum. Those within a part number stay. */
const wordsOf = (element: Element) => `${element.ariaLabel} ${element.textContent}`.replace(/\b\d[\d.,:]*/g, '')

/** Only the words of a button say what it does. */
const read = (control: Element) => (control.matches('button, a') ? wordsOf(control) : '')

function see(): void {
  looking = undefined
  const stood: Sight['stood'] = new Map()
  for (const control of document.querySelectorAll(CONTROL)) {
    // Rows out of sight have not been laid out, and cost nothing.
    if (control.checkVisibility?.({ contentVisibilityAuto: true }) === false) continue
    const box = control.getBoundingClientRect()
    const hit = document.elementFromPoint(box.x + box.width / 2, box.y + box.height / 2)
    if (hit && control.contains(hit)) stood.set(control, { box, words: read(control) })
  }
  sights.push({ stood, until: Infinity })
}

function changed(): void {
  const now = performance.now()
  if (works || loads || now < acted + OWN) {
    if (loads) acted = now
    loads = !!document.querySelector('.screen:not(.under) .bones')
    sights = []
  }
  sights = sights.filter(({ until }) => until > now - KNOWN)
  for (const sight of sights) sight.until = Math.min(sight.until, now)
  looking ??= setTimeout(see, LOOK)
}

/** When this came to lie under the finger, if something else could be tapped there before. */
function news(control: Element): number {
  const here = ({ left, right, top, bottom }: DOMRect) =>
    left <= finger.x && finger.x <= right && top <= finger.y && finger.y <= bottom
  let came = -Infinity
  let other = false
  for (const { stood, until } of sights) {
    const was = stood.get(control)
    if (until === Infinity || (was && here(was.box) && was.words === read(control))) continue
    came = Math.min(until, finger.at)
    other ||= [...stood].some(
      ([one, { box }]) => here(box) && (one === control || (one.matches(BUTTON) && !one.contains(control))),
    )
  }
  return other ? came : -Infinity
}

function look(): void {
  const hit = document.elementsFromPoint(place!.x, place!.y).find((one) => !one.closest(LEAVING))
  const now = hit?.closest(CONTROL) ?? hit
  const says = now ? read(now) : ''
  if (now === control && says === words) return
  since = performance.now()
  if (now !== control) {
    work?.disconnect()
    if (now) work?.observe(now, { attributeFilter: ['disabled', 'aria-disabled'] })
  }
  control = now
  words = says
}

/** A tap's work begins, or has ended. */
export function awaits(more: 1 | -1): void {
  works += more
  acted = performance.now()
}

/** Whether the user has touched the screen a moment ago. */
export const isBusy = (): boolean => performance.now() < acted + WATCHED

function leave(): void {
  clearInterval(watching)
  work?.disconnect()
  place = control = watching = undefined
}

/** What the user has moved or held into place, or gone back to, is no news to him. */
export function forget(): void {
  leave()
  acted = performance.now()
  if (work) changed()
}

function watch({ x, y }: Place, came = -Infinity): void {
  finger.done = true
  place = { x, y }
  look()
  since = came
  watching ??= setInterval(() => (performance.now() > finger.at + WATCHED ? leave() : look()), LOOK)
}

function isMeant(target: Element): boolean {
  const hit = target.closest(CONTROL)
  if (!place || apart(place, finger) > NEAR) {
    const came = hit ? news(hit) : -Infinity
    if (came <= finger.at - REST) return true
    watch(finger, came)
  } else look()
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
  } else if (event.type === 'click') {
    acted = performance.now()
    if (byFinger && !finger.done) watch(event)
  }
}

/** It rolls on for a while after the finger has left it. */
function scrolled(): void {
  acted = performance.now()
  clearTimeout(looking)
  looking = undefined
  changed()
}

/** From the first moment on, with native listeners: Vue's own take no tap while the phone's clock has been put back. */
export function onlyMeant(): void {
  finger = { x: 0, y: 0, at: performance.now() }
  work = new MutationObserver(() => (since = performance.now()))
  new MutationObserver(changed).observe(document, {
    childList: true,
    attributes: true,
    characterData: true,
    subtree: true,
  })
  addEventListener('pointerdown', ({ x, y, timeStamp: at }) => (finger = { x, y, at }), true)
  addEventListener('pointerup', (event) => apart(event, finger) > SLIP && forget(), true)
  addEventListener('pointercancel', forget, true)
  addEventListener('scroll', scrolled, { capture: true, passive: true })
  addEventListener('input', () => (acted = performance.now()), true)
  for (const end of ['transitionend', 'animationend', 'resize']) addEventListener(end, changed, true)
  addEventListener('wheel', forget, { capture: true, passive: true })
  addEventListener('mousedown', tapped, true) // a field would open its keyboard already now
  addEventListener('click', tapped, true)
}
