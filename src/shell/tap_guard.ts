/**
 * Ignores taps on content that the user can't have seen yet, because a response, a push message or a timer has just put
 * it under the finger.
 *
 * The guard takes a snapshot of all controls after each change of the page, and compares each tap with the recent ones:
 *
 * - Close to the last tap, every new control ignores taps at first: the user taps again out of impatience.
 * - Elsewhere, a new control does so only if it has replaced another one without the user's doing.
 *
 * A control is also new if its text has changed, or if its action has just ended (until then its button is
 * `:disabled`). Vue reuses elements: a control that does something else now, but has the same text, needs a `:key`.
 */
const MIN_VISIBLE = 700 // ms that a new control must be visible before it takes a tap; more would ignore intended taps
const MIN_VISIBLE_HARMLESS = 400 // the same for harmless controls: only the second half of a double tap is ignored
const DRUMMING_PAUSE = 400 // ms; a user who taps the same place faster than this isn't looking
const USER_CHANGE = 1_000 // ms; a change of the page this soon after a user's action counts as its result
const SNAPSHOT_AGE = 2_000 // ms that an outdated snapshot is kept; later taps are aimed at the new content
const SNAPSHOT_DELAY = 100 // ms from a change to its snapshot; several changes share one, as it is slow on old phones
const NEAR = 30 // pixels; taps closer than this are in the same place
const MAX_SLIP = 16 // pixels that a thumb may move during a tap; more is a drag

const CONTROL = 'button, a, input, textarea, label, article, li, [role]' // includes cards and rows, which may take taps
/** Controls that certainly do something. Most cards and rows can't be tapped, and the others only open a screen. */
const BUTTON = 'button, a, input, textarea, label'
const DISABLED = ':disabled, [aria-disabled=true]'
/** Controls that do no harm if tapped by mistake: fields, which open a keyboard or a picker, and the back button. */
const HARMLESS = 'input, textarea, label:has(input, textarea), button:is(.field, .unit), [aria-label=返回]'
/** Controls whose effect the next tap can undo. They accept every tap. */
const REVERSIBLE =
  '[role=tab], [role=checkbox], [role=radio], [role=switch], [type=radio], [aria-expanded], .van-swipe, .van-picker-column'
/** Closing popups. Controls below them count as visible at once, except below a sheet that is still sliding. */
const LEAVING = ':is(.van-popup, .van-overlay)[class*=-leave-active]'
const SLIDING = '.van-popup[class*=-slide-][class*=-leave-active]'

interface Place {
  x: number
  y: number
}
/**
 * The current or last touch. `intended` is decided once per touch: a tap on a label causes a second click on its field.
 */
let finger: Place & { at: number; intended?: boolean; down?: boolean } = { x: 0, y: 0, at: 0 }
/** The control tapped last. If it ignored the tap, or its action has ended, it is new since `lastIsNewSince`. */
let lastTap: (Place & { control: Element; text: string }) | undefined
let lastIsNewSince = -Infinity
let disabledObserver: MutationObserver | undefined
/** After an ignored tap, further taps in the same place are ignored until this time. */
let drummingUntil = -Infinity

/** The controls that could be tapped (`stood`), and when the page changed next (`until`; Infinity if it hasn't). */
interface Snapshot {
  stood: { control: Element; box: DOMRect; text: string }[]
  until: number
}
let snapshots: Snapshot[] = []
let snapshotTimer: ReturnType<typeof setTimeout> | undefined

/** Changes of the page before this time count as results of the user's action. */
let userChangesUntil = 0

const distance = (a: Place, b: Place) => Math.hypot(a.x - b.x, a.y - b.y)

/**
 * Returns the text of a button, which tells what it does. Numbers are left out, because countdowns change them; digits
 * within a part number such as STM32 stay.
 */
const textOf = (control: Element) =>
  control.matches('button, a') ? `${control.ariaLabel} ${control.textContent}`.replace(/\b\d[\d.,:]*/g, '') : ''

function takeSnapshot(): void {
  snapshotTimer = undefined
  const stood: Snapshot['stood'] = []
  const sheets = [...document.querySelectorAll(SLIDING)].map((sheet) => sheet.getBoundingClientRect())
  for (const control of document.querySelectorAll(CONTROL)) {
    // Rows outside the visible area are skipped: measuring them would make the browser lay them out.
    if (control.checkVisibility?.({ contentVisibilityAuto: true }) === false || control.matches(DISABLED)) continue
    const box = control.getBoundingClientRect()
    const middle = { x: box.x + box.width / 2, y: box.y + box.height / 2 }
    const hit = document.elementFromPoint(middle.x, middle.y)
    if (!hit || !(control.contains(hit) || hit.closest(LEAVING)) || sheets.some((sheet) => isIn(sheet, middle)))
      continue
    stood.push({ control, box, text: textOf(control) })
  }
  const now = performance.now()
  snapshots = [...snapshots.filter(({ until }) => until > now - SNAPSHOT_AGE), { stood, until: Infinity }]
}

function onPageChange(): void {
  const snapshot = snapshots.at(-1)
  if (snapshot) snapshot.until = performance.now()
  snapshotTimer ??= setTimeout(takeSnapshot, SNAPSHOT_DELAY)
}

/** Returns when the control appeared in this place, or -Infinity if it doesn't count as new. */
function appearedAt(place: Place, near: boolean, control: Element, text: string): number {
  if (near && control === lastTap!.control && text === lastTap!.text) return lastIsNewSince
  let appeared = -Infinity
  let isNews = near
  for (const { stood, until } of snapshots) {
    const before = stood.filter(({ box }) => isIn(box, place))
    const wasThere = before.length
      ? before.some((other) => other.control === control && other.text === text)
      : !control.matches(CONTROL)
    if (wasThere || until === Infinity) continue
    appeared = until
    isNews ||= until > userChangesUntil && before.some((other) => isOther(other.control, control))
  }
  return isNews ? appeared : -Infinity
}

const isIn = ({ left, right, top, bottom }: DOMRect, { x, y }: Place) =>
  left <= x && x <= right && top <= y && y <= bottom

/** Returns whether `control` has replaced the button `before`, or is that button with a new text. */
const isOther = (before: Element, control: Element) =>
  before.matches(BUTTON) && (before === control || !before.contains(control))

/** Returns whether a tap was meant for the control that it hit, and remembers the tap. */
function isIntended({ x, y, target }: MouseEvent): boolean {
  if (!snapshots.length) takeSnapshot() // the first tap came before the first snapshot
  const hit = target as Element
  const control = hit.closest(CONTROL) ?? hit
  const text = textOf(control)
  const near = !!lastTap && distance(lastTap, { x, y }) <= NEAR
  // Phones pass a near miss to the closest control, so its position is moved onto that control.
  const { left, right, top, bottom } = control.getBoundingClientRect()
  const place = { x: Math.max(left, Math.min(x, right)), y: Math.max(top, Math.min(y, bottom)) }
  const appeared = appearedAt(place, near, control, text)
  const minVisible = control.matches(HARMLESS) ? MIN_VISIBLE_HARMLESS : MIN_VISIBLE
  const isDrumming = near && minVisible === MIN_VISIBLE && finger.at < drummingUntil
  const intended = !!hit.closest(REVERSIBLE) || (appeared <= finger.at - minVisible && !isDrumming)
  lastTap = { x, y, control, text }
  lastIsNewSince = intended ? -Infinity : appeared
  drummingUntil = intended ? -Infinity : finger.at + DRUMMING_PAUSE
  disabledObserver?.disconnect()
  disabledObserver?.observe(control, { attributeFilter: ['disabled', 'aria-disabled'] })
  return intended
}

/** Makes the page's changes within the next second count as results of the user's action. */
function noteUserAction(): void {
  userChangesUntil = performance.now() + USER_CHANGE
}

/** Waits for work. If the user started it, changes of the page after its end count as the user's, however late. */
export async function asUserAction<T>(work: Promise<T>): Promise<T> {
  const byUser = performance.now() < userChangesUntil
  try {
    return await work
  } finally {
    if (byUser) noteUserAction()
  }
}

/** Returns whether the user is touching the screen, or has just done something. */
export const isUserTouching = (): boolean => !!finger.down || performance.now() < userChangesUntil

/** Lets the next tap hit new content. Called after a drag, a long press or going back: the user expects a change. */
export function resetTapGuard(): void {
  lastTap = undefined
  finger.down = false
  noteUserAction()
}

function onTap(event: MouseEvent): void {
  const target = event.target as Element
  const byFinger = event.detail > 0 // false for clicks by keyboard, screen reader or the app itself
  if (byFinger) finger.intended ??= isIntended(event)
  // A screen that is closing or covered ignores every tap.
  if ((byFinger && !finger.intended) || target.closest('.screen-leave-active, .screen.under')) {
    event.stopPropagation()
    event.preventDefault()
  } else if (event.type === 'click') noteUserAction()
}

/**
 * Handles scrolling and resizing, for example by the keyboard. The next snapshot is taken when the page stands still.
 * Until then all changes count as the user's: otherwise a running countdown would make the scrolled controls count as
 * new.
 */
function onPageMove(): void {
  userChangesUntil = Math.max(userChangesUntil, performance.now() + 2 * SNAPSHOT_DELAY)
  clearTimeout(snapshotTimer)
  snapshotTimer = undefined
  onPageChange()
}

/** Starts to filter taps. It uses native listeners, because Vue's ignore taps while the phone's clock is set back. */
export function startTapGuard(): void {
  noteUserAction()
  disabledObserver = new MutationObserver(() => (lastIsNewSince = performance.now()))
  addEventListener('pointerdown', ({ x, y, timeStamp: at }) => (finger = { x, y, at, down: true }), true)
  addEventListener(
    'pointerup',
    (event) => {
      finger.down = false
      if (distance(event, finger) > MAX_SLIP) resetTapGuard()
    },
    true,
  )
  addEventListener('pointercancel', resetTapGuard, true)
  addEventListener('wheel', resetTapGuard, { capture: true, passive: true })
  addEventListener('input', noteUserAction, true)
  addEventListener('focus', noteUserAction) // the user returns from another app or a system dialog
  addEventListener('mousedown', onTap, true) // fields open their keyboard already on mousedown
  addEventListener('click', onTap, true)
}

/** Starts to take snapshots. Called once the first screen has been painted, because they would delay it. */
export function observePageChanges(): void {
  new MutationObserver(onPageChange).observe(document, {
    childList: true,
    attributes: true,
    characterData: true,
    subtree: true,
  })
  for (const end of ['transitionend', 'animationend']) addEventListener(end, onPageChange, true)
  for (const move of ['scroll', 'resize']) addEventListener(move, onPageMove, { capture: true, passive: true })
  onPageChange()
}
