import { onBeforeUnmount, onMounted } from 'vue'
import { useScreen } from '../../shell/navigation'

/**
 * While the soft keyboard is open, the screen is the part above it, without the tab bar. Android shrinks the page by
 * itself; iOS lays the keyboard over it and pushes it up. Styles find the height that can be seen in `--seen`.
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
