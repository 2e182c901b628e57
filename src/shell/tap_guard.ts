/**
 * Ignores taps on controls that the user can't have seen yet, because a response, a push message or a timer has just
 * put them under the finger.
 *
 * After each change of the page, the guard takes a snapshot of all controls. For each tap, it looks up in the latest
 * snapshots whether the tapped control is new. New controls ignore taps for a moment (`MIN_VISIBLE`):
 *
 * - close to the last tap, always, because impatient users tap the same place again;
 * - elsewhere, only if they have replaced a button, and the user's own action hasn't caused this.
 *
 * A control also counts as new if its text has changed, or if its action has just ended (until then its button is
 * `:disabled`). Vue reuses elements: a control that does something else now, but has the same text, needs a `:key`.
 */
const MIN_VISIBLE = 700 // ms that a new control must be visible before it accepts taps; more would block intended taps
const MIN_VISIBLE_HARMLESS = 400 // ms, for `HARMLESS` controls: they ignore only the second tap of a double tap
const DRUMMING_PAUSE = 400 // ms; after an ignored tap, the same place ignores taps until the user has paused this long
const USER_CHANGE = 1_000 // ms; if the page changes this soon after a user's action, the action counts as the cause
const SNAPSHOT_AGE = 2_000 // ms to keep a snapshot after the page has changed; later taps are meant for the new content
const SNAPSHOT_DELAY = 100 // ms between a change and its snapshot; a snapshot is slow, so several changes share one
const NEAR = 30 // pixels; two taps that are closer together count as taps in the same place
const MAX_SLIP = 16 // pixels that a thumb may move during a tap; if it moves further, the touch is a drag

const CONTROL = 'button, a, input, textarea, label, article, li, [role]' // also cards and rows: some can be tapped
/**
 * Controls that do something when tapped. If new content replaces such a control, the next tap may still be meant for
 * the old one. Cards and rows don't count: most can't be tapped, and the others only open a screen.
 */
const BUTTON = 'button, a, input, textarea, label'
const DISABLED = ':disabled, [aria-disabled=true]'
/** Controls that do no harm if tapped by mistake: fields, which open a keyboard or a picker, and the back button. */
const HARMLESS = 'input, textarea, label:has(input, textarea), button:is(.field, .unit), [aria-label=返回]'
/** Controls that accept every tap, because another tap undoes it: tabs, checkboxes, switches and the like. */
const REVERSIBLE =
  '[role=tab], [role=checkbox], [role=radio], [role=switch], [type=radio], [aria-expanded], .van-swipe, .van-picker-column'
/**
 * Popups that are closing. In snapshots, the controls behind them already count as visible, except behind a sheet
 * (`SLIDING`), which covers them until it has slid away.
 */
const LEAVING = ':is(.van-popup, .van-overlay)[class*=-leave-active]'
const SLIDING = '.van-popup[class*=-slide-][class*=-leave-active]'

interface Place {
  x: number
  y: number
}
/**
 * The current touch, or the last one. `intended`: whether the user meant to tap the control that was hit. One touch can
 * cause several events: a tap on a label also causes a click on the label's field. The first event decides for all.
 */
let finger: Place & { at: number; intended?: boolean; down?: boolean } = { x: 0, y: 0, at: 0 }
/** The last tap, even if its control ignored it. */
let lastTap: (Place & { control: Element; text: string }) | undefined
/**
 * When the control of the last tap appeared, if it was too new to accept the tap, or when its action ended. -Infinity
 * if the control isn't new.
 */
let lastIsNewSince = -Infinity
let disabledObserver: MutationObserver | undefined
/** After an ignored tap, further taps in the same place are ignored until this time. */
let drummingUntil = -Infinity

/**
 * The page at one moment. `stood`: the controls that could be tapped then. `until`: when the page changed after that,
 * or Infinity if it hasn't.
 */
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
 * Returns the text of a button. A new text means that the button now does something else. Numbers are left out, because
 * countdowns change them; digits within a part number such as STM32 stay.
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
  // On phones, a tap that just misses a control still reaches it. Such a tap counts as one on the control's edge.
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

/** Notes an action of the user: if the page changes within the next second, the action counts as the cause. */
function noteUserAction(): void {
  userChangesUntil = performance.now() + USER_CHANGE
}

/**
 * Waits for `work`, such as a request. If a tap has started the work, the user expects its result: changes of the page
 * right after the end of the work then count as caused by the user, however long the work took.
 */
export async function continueUserAction<T>(work: Promise<T>): Promise<T> {
  const byUser = performance.now() < userChangesUntil
  try {
    return await work
  } finally {
    if (byUser) noteUserAction()
  }
}

/** Returns whether the user is touching the screen, or has just done something. */
export const isUserTouching = (): boolean => !!finger.down || performance.now() < userChangesUntil

/**
 * Makes new content accept the next tap. Called after a drag, a long press or "back", when users expect new content.
 */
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
 * Handles scrolling and resizing, for example when the keyboard opens. The next snapshot is taken when the page has
 * come to rest. Until then, all changes count as results of the user's action: otherwise, a countdown on the page would
 * make the moved controls count as new.
 */
function onPageMove(): void {
  userChangesUntil = Math.max(userChangesUntil, performance.now() + 2 * SNAPSHOT_DELAY)
  clearTimeout(snapshotTimer)
  snapshotTimer = undefined
  onPageChange()
}

/**
 * Starts to filter taps. Uses native event listeners, because Vue's listeners ignore events after the phone's clock was
 * set back.
 */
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

/** Starts to take snapshots. Called after the first screen has been painted, because snapshots would delay that. */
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
