import { ref, useTemplateRef } from 'vue'
import { useScreen } from '../../shell/navigation'

/** Space in px between the tab bar and the section to which a tab has scrolled. */
const GAP = 12

/**
 * Connects a tab bar (template ref `tabs`) with the sections below it (ref `sections`): a tap scrolls to a section, and
 * scrolling marks the tab of the current section.
 */
export function usePageSections() {
  const screen = useScreen()
  const bar = useTemplateRef<HTMLElement>('tabs')
  const sections = useTemplateRef<HTMLElement>('sections')
  const active = ref(0)
  /** Whether the tab bar sticks to the top while the sections scroll under it. */
  const pinned = ref(false)
  let top = 0

  const distanceFromBar = (section: Element) =>
    section.getBoundingClientRect().top - (bar.value?.getBoundingClientRect().bottom ?? 0)

  function isAtPageEnd(): boolean {
    const { scrollTop = 0, clientHeight = 0, scrollHeight = 9 } = bar.value?.closest('.page') ?? {}
    return scrollTop + clientHeight > scrollHeight - 2
  }

  screen.on('scroll', (now) => {
    top = now
    const tops = [...(sections.value?.children ?? [])].map(distanceFromBar)
    pinned.value = (tops[0] ?? 0) < 0
    // At the end of the page the last section is the current one, even if it is too short to reach the tab bar.
    const reached = isAtPageEnd() ? tops.length - 1 : tops.findLastIndex((one) => one < 35)
    active.value = Math.max(0, reached)
  })

  /** Scrolls to a section, and once more after 0.7 s if pictures that loaded meanwhile have moved the section. */
  function scrollToSection(n: number, mayRepeat = true): void {
    const section = sections.value?.children[n]
    if (!section || !bar.value) return
    // Lower edge of the tab bar after the scroll, when the bar sticks to the top. At the moment it may be further down.
    const barBottom = parseFloat(getComputedStyle(bar.value).top) + bar.value.offsetHeight
    screen.scrollTo(top + section.getBoundingClientRect().top - barBottom - GAP)
    if (mayRepeat) screen.after(700, () => active.value !== n && scrollToSection(n, false))
  }

  return { active, pinned, scrollToSection }
}
