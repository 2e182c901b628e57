import { expect, test } from 'vitest'
import { menuPosition } from './context_menu'

const screen = { left: 100, top: 0, right: 475, bottom: 812 }
const box = (left: number, top: number) => ({ left, top, right: left + 60, bottom: top + 40 })

test('a menu opens below the pressed element, or above it or further left if it would leave the screen', () => {
  expect(menuPosition(box(120, 100), screen)).toEqual({ left: 20, top: 150 })
  expect(menuPosition(box(400, 700), screen)).toEqual({ left: 140, top: 560 })
})
