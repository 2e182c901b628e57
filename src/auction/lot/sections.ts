import { ref, useTemplateRef } from 'vue'
import { useScreen } from '../../shell/navigation'

/** Sections under each other, in `sections`, and the bar of `tabs` over them, which leads there and tells where one is. */
export function useSections() {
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

  screen.on('scroll', (now) => {
    top = now
    const tops = [...(sections.value?.children ?? [])].map(below)
    pinned.value = (tops[0] ?? 0) < 0
    active.value = Math.max(
      0,
      tops.findLastIndex((one) => one < 35),
    )
  })

  function lead(n: number): void {
    const section = sections.value?.children[n]
    if (section) screen.scrollTo(top + below(section))
  }

  return { active, pinned, lead }
}
