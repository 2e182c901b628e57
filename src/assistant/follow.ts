import { onBeforeUnmount, onMounted, type ShallowRef, watch } from 'vue'
import { chat } from './chat'

const NEAR = 80

/**
 * Keeps the end of a growing list in view, until the user scrolls up. The page glides after its end: a line that
 * arrives must not make the text jump.
 */
export function useFollow(list: Readonly<ShallowRef<HTMLElement | null>>) {
  let page: HTMLElement
  let top = 0
  let frame = 0
  /** The finger is on the list, or has just left it. */
  let held = 0

  const distance = () => page.scrollHeight - page.clientHeight - page.scrollTop

  function glide(last: number): void {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame((now) => {
      const left = distance()
      if (!chat.autoScroll || left < 1) return
      if (now > held) page.scrollTop += Math.max(1, left * (1 - Math.exp((last - now) / 90)))
      glide(now)
    })
  }
  const follow = () => chat.autoScroll && glide(performance.now())

  function scrolled(): void {
    const left = distance()
    // Gliding only ever moves down, and what folds up ends at the end.
    if (left <= NEAR) chat.autoScroll = true
    else if (page.scrollTop < top) chat.autoScroll = false
    top = page.scrollTop
  }
  const hold = () => (held = Infinity)
  const release = () => (held = performance.now() + 200)

  const watcher = new ResizeObserver(follow)
  onMounted(() => {
    page = list.value!.closest<HTMLElement>('.page')!
    watcher.observe(page)
    watcher.observe(list.value!)
    page.addEventListener('scroll', scrolled, { passive: true })
    page.addEventListener('touchstart', hold, { passive: true })
    for (const end of ['touchend', 'touchcancel', 'wheel']) page.addEventListener(end, release, { passive: true })
  })
  onBeforeUnmount(() => {
    cancelAnimationFrame(frame)
    watcher.disconnect()
    page.removeEventListener('scroll', scrolled)
    page.removeEventListener('touchstart', hold)
    for (const end of ['touchend', 'touchcancel', 'wheel']) page.removeEventListener(end, release)
  })
  watch(() => chat.autoScroll, follow)

  return {
    /** Straight to the end, before anything is painted. */
    toEnd(): void {
      chat.autoScroll = true
      top = page.scrollTop = page.scrollHeight
    },
    /** Adds something above without moving what the user sees. */
    async above(add: () => Promise<void>): Promise<void> {
      const below = page.scrollHeight - page.scrollTop
      page.style.overflowAnchor = 'none' // some browsers would make up for it themselves, and twice is too much
      await add()
      top = page.scrollTop = page.scrollHeight - below
      page.style.overflowAnchor = ''
    },
  }
}
