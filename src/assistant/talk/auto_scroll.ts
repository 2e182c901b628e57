import { onBeforeUnmount, onMounted, type ShallowRef, watch } from 'vue'
import { chat } from '../chat/chat'

const NEAR = 80
/** As long as a flick can go on after the finger has left. */
const MOMENTUM = 3_000

/**
 * Keeps the end of a growing list in view, until the user scrolls up. The page glides after its end: a line that
 * arrives must not make the text jump.
 */
export function useAutoScroll(list: Readonly<ShallowRef<HTMLElement | null>>) {
  let page: HTMLElement
  let top = 0
  let frame = 0
  /** The user has moved the page last at this time. */
  let moved = -MOMENTUM
  let touched = false

  const distance = () => page.scrollHeight - page.clientHeight - page.scrollTop

  function glide(last: number): void {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame((now) => {
      const left = distance()
      if (!chat.autoScroll || left < 1) return
      if (!touched && now > moved + 200) page.scrollTop += Math.max(1, left * (1 - Math.exp((last - now) / 90)))
      glide(now)
    })
  }
  const follow = () => chat.autoScroll && glide(performance.now())

  function scrolled(): void {
    if (distance() <= NEAR) chat.autoScroll = true
    // What folds up moves the page too, but nobody has asked for that.
    else if (page.scrollTop < top && performance.now() < moved + MOMENTUM) chat.autoScroll = false
    top = page.scrollTop
  }

  const events: Record<string, (event: Event) => void> = {
    scroll: scrolled,
    wheel: () => (moved = performance.now()),
    touchmove: () => {
      touched = true
      moved = performance.now()
    },
    touchend: () => (touched = false),
    touchcancel: () => (touched = false),
    // Nothing but the scroll bar lies on the page itself.
    mousedown: ({ target }) => target === page && (moved = performance.now()),
  }
  const watcher = new ResizeObserver(follow)
  onMounted(() => {
    page = list.value!.closest<HTMLElement>('.page')!
    // What is written below the list can grow too, and must not hide its end.
    for (const part of [page, ...page.children]) watcher.observe(part)
    for (const [name, run] of Object.entries(events)) page.addEventListener(name, run, { passive: true })
  })
  onBeforeUnmount(() => {
    cancelAnimationFrame(frame)
    watcher.disconnect()
    for (const [name, run] of Object.entries(events)) page.removeEventListener(name, run)
  })
  watch(() => chat.autoScroll, follow)

  return {
    /** Straight to the end, before anything is painted. */
    scrollToEnd(): void {
      chat.autoScroll = true
      top = page.scrollTop = page.scrollHeight
    },
    /** Adds something above without moving what the user sees. */
    async addAbove(add: () => Promise<void>): Promise<void> {
      const below = page.scrollHeight - page.scrollTop
      page.style.overflowAnchor = 'none' // some browsers would make up for it themselves, and twice is too much
      await add()
      top = page.scrollTop = page.scrollHeight - below
      page.style.overflowAnchor = ''
    },
  }
}
