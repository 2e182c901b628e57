import { type Component, shallowReactive } from 'vue'

interface Item {
  label: string
  icon: Component
  /** Whether the action deletes something. */
  bad?: boolean
  choose: () => unknown
}

/** The menu that a long press opens, rendered by `context_menu.vue`. It is closed while `items` is empty. */
export const contextMenu = shallowReactive({ items: [] as Item[], left: 0, top: 0 })

const WIDTH = 220
const HEIGHT = 130
const ROW = 46
const GAP = 10

/** Opens a menu below an element; above it or further left if it would leave the screen. */
export function toolLongpress(element: HTMLElement, items: Item[]): void {
  const screen = element.closest('.screen')!.getBoundingClientRect()
  const at = element.getBoundingClientRect()
  Object.assign(contextMenu, { items, ...menuPosition(at, screen, Math.max(HEIGHT, items.length * ROW + GAP)) })
}

type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>

/** Returns the position of the menu's top left corner, relative to the screen. */
export function menuPosition(at: Box, screen: Box, height = HEIGHT): { left: number; top: number } {
  const left = at.left + WIDTH > screen.right ? at.right - WIDTH : at.left
  const below = at.bottom + GAP
  const top = below + height > screen.bottom ? at.top - GAP - height : below
  return { left: left - screen.left, top: top - screen.top }
}
