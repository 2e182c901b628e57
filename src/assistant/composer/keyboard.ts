import { onBeforeUnmount, onMounted } from 'vue'
import { useScreen } from '../../shell/navigation'

/**
 * Fits the screen into the area above the soft keyboard, and hides the tab bar meanwhile. Android shrinks the page by
 * itself; iOS lays the keyboard over the page and pushes the page up. Styles can use the visible height as `--seen`.
 */
export function useResizeForKeyboard(): void {
  const { state } = useScreen()
  const page = document.documentElement

  function fit(): void {
    const { height } = visualViewport!
    const typing = state.shown && !!document.activeElement?.matches('input, textarea') && height < screen.height * 0.75
    document.querySelector('.screen.root:not(.under)')?.classList.toggle('typing', typing)
    page.style.height = typing ? `${height}px` : ''
    page.style.setProperty('--seen', typing ? `${height}px` : '')
    if (typing) scrollTo(0, 0)
  }
  onMounted(() => visualViewport?.addEventListener('resize', fit))
  onBeforeUnmount(() => visualViewport?.removeEventListener('resize', fit))
}
