import { onBeforeUnmount, onMounted, type ShallowRef, watch } from 'vue'
import { chat } from '../chat/chat'

const NEAR = 80
/** How long a page can keep scrolling after the finger has left the screen, in ms. */
const MOMENTUM = 3_000

/**
 * Keeps the end of a growing list in view, until the user scrolls up. The page scrolls smoothly, so that the text
 * doesn't jump with each new line.
 */
export function useAutoScroll(list: Readonly<ShallowRef<HTMLElement | null>>) {
  let page: HTMLElement
  let top = 0
  let frame = 0
  /** When the user last scrolled the page. */
  let scrolledAt = -MOMENTUM
  let isTouched = false

  const distance = () => page.scrollHeight - page.clientHeight - page.scrollTop

  function glide(last: number): void {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame((now) => {
      const left = distance()
      if (!chat.autoScroll || left < 1) return
      if (!isTouched && now > scrolledAt + 200) page.scrollTop += Math.max(1, left * (1 - Math.exp((last - now) / 90)))
      glide(now)
    })
  }
  const follow = () => chat.autoScroll && glide(performance.now())

  function scrolled(): void {
    if (distance() <= NEAR) chat.autoScroll = true
    // Ignores scroll events that the user didn't cause: the page also moves when something in it is folded.
    else if (page.scrollTop < top && performance.now() < scrolledAt + MOMENTUM) chat.autoScroll = false
    top = page.scrollTop
  }

  const events: Record<string, (event: Event) => void> = {
    scroll: scrolled,
    wheel: () => (scrolledAt = performance.now()),
    touchmove: () => {
      isTouched = true
      scrolledAt = performance.now()
    },
    touchend: () => (isTouched = false),
    touchcancel: () => (isTouched = false),
    // If the user presses the scroll bar with the mouse, the target of the event is the page itself.
    mousedown: ({ target }) => target === page && (scrolledAt = performance.now()),
  }
  const watcher = new ResizeObserver(follow)
  onMounted(() => {
    page = list.value!.closest<HTMLElement>('.page')!
    // Watches all parts of the page: the input field below the list grows too, and would hide the end of the list.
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
    /** Jumps to the end without an animation. */
    scrollToEnd(): void {
      chat.autoScroll = true
      top = page.scrollTop = page.scrollHeight
    },
    /** Adds content above the visible part of the list, without moving that part. */
    async addAbove(add: () => Promise<void>): Promise<void> {
      const below = page.scrollHeight - page.scrollTop
      page.style.overflowAnchor = 'none' // else some browsers correct the position, too
      await add()
      top = page.scrollTop = page.scrollHeight - below
      page.style.overflowAnchor = ''
    },
  }
}
