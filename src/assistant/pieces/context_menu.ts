import { type Component, shallowReactive } from 'vue'

interface Item {
  label: string
  icon: Component
  /** It destroys something. */
  bad?: boolean
  choose: () => unknown
}

/** The menu of what is held down; `context_menu.vue` draws it. Closed while it has no items. */
export const contextMenu = shallowReactive({ items: [] as Item[], left: 0, top: 0 })

const WIDTH = 220
const HEIGHT = 130
const ROW = 46
const GAP = 10

/** Opens a menu at an element, above it or to its left where there is no room. */
export function toolLongpress(element: HTMLElement, items: Item[]): void {
  const screen = element.closest('.screen')!.getBoundingClientRect()
  const at = element.getBoundingClientRect()
  Object.assign(contextMenu, { items, ...menuPosition(at, screen, Math.max(HEIGHT, items.length * ROW + GAP)) })
}

type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>

/** Where the menu's corner comes to stand on the screen. */
export function menuPosition(at: Box, screen: Box, height = HEIGHT): { left: number; top: number } {
  const left = at.left + WIDTH > screen.right ? at.right - WIDTH : at.left
  const below = at.bottom + GAP
  const top = below + height > screen.bottom ? at.top - GAP - height : below
  return { left: left - screen.left, top: top - screen.top }
}
