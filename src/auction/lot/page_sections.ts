import { ref, useTemplateRef } from 'vue'
import { useScreen } from '../../shell/navigation'

/** Between the bar and the section that it has led to. */
const AIR = 12

/** Sections under each other, in `sections`, and the bar of `tabs` over them, which leads there and tells where one is. */
export function usePageSections() {
  const screen = useScreen()
  const bar = useTemplateRef<HTMLElement>('tabs')
  const sections = useTemplateRef<HTMLElement>('sections')
  const active = ref(0)
  /** The bar stands at the top of the screen, and the sections run under it. */
  const pinned = ref(false)
  let top = 0

  /** How far a section's head lies below the bar. */
  const below = (section: Element) =>
    section.getBoundingClientRect().top - (bar.value?.getBoundingClientRect().bottom ?? 0)

  function ended(): boolean {
    const { scrollTop = 0, clientHeight = 0, scrollHeight = 9 } = bar.value?.closest('.page') ?? {}
    return scrollTop + clientHeight > scrollHeight - 2
  }

  screen.on('scroll', (now) => {
    top = now
    const tops = [...(sections.value?.children ?? [])].map(below)
    pinned.value = (tops[0] ?? 0) < 0
    // At the page's end the last one is meant, also when it is too short to reach the bar.
    const reached = ended() ? tops.length - 1 : tops.findLastIndex((one) => one < 35)
    active.value = Math.max(0, reached)
  })

  /** Pictures that come on the way push the section away: then it is looked for once more. */
  function scrollToSection(n: number, again = true): void {
    const section = sections.value?.children[n]
    if (!section || !bar.value) return
    // Where the bar will stand then, which may be higher than now.
    const pinnedAt = parseFloat(getComputedStyle(bar.value).top) + bar.value.offsetHeight
    screen.scrollTo(top + section.getBoundingClientRect().top - pinnedAt - AIR)
    if (again) screen.after(700, () => active.value !== n && scrollToSection(n, false))
  }

  return { active, pinned, scrollToSection }
}
