/**
 * The finger hits only what it could have seen. Where it has just tapped, something else may come to lie: at once, or when
 * a slow answer arrives. The next tap there is impatience. Elsewhere a tap can be on its way while the screen changes by
 * itself: by a push message, a poll, a timer.
 *
 * So the page is looked at when it has changed, and a tap is compared with what lay in its place a moment ago. Near the last
 * one whatever is new takes no tap; elsewhere only what has come by itself where something else could be tapped.
 *
 * New is another control, the same one with other words, and one whose work has just ended, for which its button is
 * `:disabled` meanwhile. Vue keeps elements: what means something else but reads the same needs a `:key`.
 */
const REST = 700 // longer, and taps that were meant get lost
const SHORT = 400 // only the second half of a double tap
const DRUM = 400 // the most between two taps of a finger that drums: it doesn't look at all
const OWN = 1_000 // so long after the user has done something, what changes is taken for its answer
const KNOWN = 2_000 // so long after it has gone, nobody is still on his way to something
const LOOK = 100 // a look takes some milliseconds of a slow processor
const NEAR = 30 // pixels between two taps that mean the same place
const SLIP = 16 // a thumb moves as much while it taps

const CONTROL = 'button, a, input, textarea, label, article, li, [role]' // cards take taps too
/** What is tapped on purpose. Most cards and rows can't be tapped, and the others only open something. */
const BUTTON = 'button, a, input, textarea, label'
const CLOSED = ':disabled, [aria-disabled=true]'
/** The field that a tap opens, to type or to choose, and the way back, do no harm. */
const SAFE = 'input, textarea, label:has(input, textarea), button:is(.field, .unit), [aria-label=返回]'
/** What a tap does here is taken back by the next one. */
const FREE =
  '[role=tab], [role=checkbox], [role=radio], [role=switch], [type=radio], [aria-expanded], .van-swipe, .van-picker-column'
/** What had lain under it can be seen from now on; but a sheet covers it as long as it slides. */
const LEAVING = ':is(.van-popup, .van-overlay)[class*=-leave-active]'
const SLIDING = '.van-popup[class*=-slide-][class*=-leave-active]'

interface Place {
  x: number
  y: number
}
/** The finger that is on the glass, or was last. It is judged once, though a label hands its click on to its field. */
let finger: Place & { at: number; meant?: boolean; down?: boolean } = { x: 0, y: 0, at: 0 }
/** What was tapped last, and since when that is new again: its work has ended, or it took no tap. */
let last: (Place & { control: Element; words: string }) | undefined
let since = -Infinity
let work: MutationObserver | undefined
/** A finger that drums has to pause until then. */
let paused = -Infinity

/** What could be tapped, and until when that stood so. */
interface Sight {
  stood: { control: Element; box: DOMRect; words: string }[]
  until: number
}
let sights: Sight[] = []
let looking: ReturnType<typeof setTimeout> | undefined

/** What has changed until then is the user's doing. */
let own = 0

const apart = (a: Place, b: Place) => Math.hypot(a.x - b.x, a.y - b.y)

/** Only the words of a button say what it does. Figures run by themselves, but those within a part number stay. */
const read = (control: Element) =>
  control.matches('button, a') ? `${control.ariaLabel} ${control.textContent}`.replace(/\b\d[\d.,:]*/g, '') : ''

function see(): void {
  looking = undefined
  const stood: Sight['stood'] = []
  const sheets = [...document.querySelectorAll(SLIDING)].map((sheet) => sheet.getBoundingClientRect())
  for (const control of document.querySelectorAll(CONTROL)) {
    // Rows out of sight have not been laid out, and cost nothing.
    if (control.checkVisibility?.({ contentVisibilityAuto: true }) === false || control.matches(CLOSED)) continue
    const box = control.getBoundingClientRect()
    const middle = { x: box.x + box.width / 2, y: box.y + box.height / 2 }
    const hit = document.elementFromPoint(middle.x, middle.y)
    if (!hit || !(control.contains(hit) || hit.closest(LEAVING)) || sheets.some((sheet) => isIn(sheet, middle)))
      continue
    stood.push({ control, box, words: read(control) })
  }
  const now = performance.now()
  sights = [...sights.filter(({ until }) => until > now - KNOWN), { stood, until: Infinity }]
}

function changed(): void {
  const sight = sights.at(-1)
  if (sight) sight.until = performance.now()
  looking ??= setTimeout(see, LOOK)
}

/** When this came to lie there, as far as that is news. */
function cameAt(place: Place, near: boolean, control: Element, words: string): number {
  if (near && control === last!.control && words === last!.words) return since
  let came = -Infinity
  let news = near
  for (const { stood, until } of sights) {
    const there = stood.filter(({ box }) => isIn(box, place))
    const known = there.length
      ? there.some((one) => one.control === control && one.words === words)
      : !control.matches(CONTROL)
    if (known || until === Infinity) continue
    came = until
    news ||= until > own && there.some((one) => isOther(one.control, control))
  }
  return news ? came : -Infinity
}

const isIn = ({ left, right, top, bottom }: DOMRect, { x, y }: Place) =>
  left <= x && x <= right && top <= y && y <= bottom

/** The same control with other words is another one; the label or the card around it isn't. */
const isOther = (before: Element, control: Element) =>
  before.matches(BUTTON) && (before === control || !before.contains(control))

/** Judges a tap, which is the last one from now on. */
function isMeant({ x, y, target }: MouseEvent): boolean {
  if (!sights.length) see() // he is quicker than the app
  const hit = target as Element
  const control = hit.closest(CONTROL) ?? hit
  const words = read(control)
  const near = !!last && apart(last, { x, y }) <= NEAR
  // Phones let a tap hit a control that it has just missed.
  const { left, right, top, bottom } = control.getBoundingClientRect()
  const place = { x: Math.max(left, Math.min(x, right)), y: Math.max(top, Math.min(y, bottom)) }
  const came = cameAt(place, near, control, words)
  const rest = control.matches(SAFE) ? SHORT : REST
  const drums = near && rest === REST && finger.at < paused
  const meant = !!hit.closest(FREE) || (came <= finger.at - rest && !drums)
  last = { x, y, control, words }
  since = meant ? -Infinity : came
  paused = meant ? -Infinity : finger.at + DRUM
  work?.disconnect()
  work?.observe(control, { attributeFilter: ['disabled', 'aria-disabled'] })
  return meant
}

/** The user has done something, or gets its answer. */
function act(): void {
  own = performance.now() + OWN
}

/** What he has begun is his doing, however late it ends. */
export async function asUserAction<T>(work: Promise<T>): Promise<T> {
  const his = performance.now() < own
  try {
    return await work
  } finally {
    if (his) act()
  }
}

/** Whether somebody has the screen in his hand. */
export const isUserTouching = (): boolean => !!finger.down || performance.now() < own

/** What the user has moved or held into place, or gone back to, is no news to him. */
export function resetTapGuard(): void {
  last = undefined
  finger.down = false
  act()
}

function tapped(event: MouseEvent): void {
  const target = event.target as Element
  const byFinger = event.detail > 0 // not by key, by a screen reader or by the app
  if (byFinger) finger.meant ??= isMeant(event)
  // Nor does a tap mean a screen that is just sliding away or being covered.
  if ((byFinger && !finger.meant) || target.closest('.screen-leave-active, .screen.under')) {
    event.stopPropagation()
    event.preventDefault()
  } else if (event.type === 'click') act()
}

/**
 * The user moves the page, which rolls on for a while, or opens his keyboard. It is looked at when it stands still, and
 * until then a clock that runs on it makes no news of what he has moved there.
 */
function moved(): void {
  own = Math.max(own, performance.now() + 2 * LOOK)
  clearTimeout(looking)
  looking = undefined
  changed()
}

/** From the first moment on, with native listeners: Vue's own take no tap while the phone's clock has been put back. */
export function startTapGuard(): void {
  act()
  work = new MutationObserver(() => (since = performance.now()))
  addEventListener('pointerdown', ({ x, y, timeStamp: at }) => (finger = { x, y, at, down: true }), true)
  addEventListener(
    'pointerup',
    (event) => {
      finger.down = false
      if (apart(event, finger) > SLIP) resetTapGuard()
    },
    true,
  )
  addEventListener('pointercancel', resetTapGuard, true)
  addEventListener('wheel', resetTapGuard, { capture: true, passive: true })
  addEventListener('input', act, true)
  addEventListener('focus', act) // he is back from another app, or from what the system has asked him
  addEventListener('mousedown', tapped, true) // a field would open its keyboard already now
  addEventListener('click', tapped, true)
}

/** Once the first screen has been painted: a look would keep it waiting. */
export function observePageChanges(): void {
  new MutationObserver(changed).observe(document, {
    childList: true,
    attributes: true,
    characterData: true,
    subtree: true,
  })
  for (const end of ['transitionend', 'animationend']) addEventListener(end, changed, true)
  for (const move of ['scroll', 'resize']) addEventListener(move, moved, { capture: true, passive: true })
  changed()
}
