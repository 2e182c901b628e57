import { expect, test, vi } from 'vitest'
import { shallowRef } from 'vue'
import type { DialogOptions } from './dialogs'
import { requireConsent } from './privacy'

const showConfirm = vi.hoisted(() => vi.fn<(question: DialogOptions) => Promise<boolean>>())
const quit = vi.hoisted(() => vi.fn())
const stored = vi.hoisted(() => new Map<string, string>())
const top = shallowRef('start')
const read: string[] = []

vi.mock('./dialogs', () => ({ showConfirm }))
vi.mock('./route_registry', () => ({ ensureAllRegistered: async () => {} }))
vi.mock('../platform/device', () => ({ device: { quit } }))
vi.mock('../platform/storage', () => ({
  storage: { get: (key: string) => stored.get(key), set: stored.set.bind(stored) },
}))
vi.mock('./navigation', () => ({
  screens: { top: () => top.value },
  openScreen(path: string) {
    read.push((top.value = path))
    setTimeout(() => (top.value = 'start'))
  },
}))

test('the consent dialog reappears after a refusal and after reading a document, but not after consent', async () => {
  showConfirm.mockResolvedValueOnce(false)
  expect(await requireConsent()).toBe(false)
  expect(quit).toHaveBeenCalledOnce()

  showConfirm.mockImplementationOnce(async ({ links }) => {
    links!['《隐私声明》']!()
    return false
  })
  showConfirm.mockResolvedValueOnce(true)
  expect(await requireConsent()).toBe(true)
  expect(read).toEqual(['/subPages/views/personal/statement'])
  expect(quit).toHaveBeenCalledOnce()

  expect(await requireConsent()).toBe(true)
  expect(showConfirm).toHaveBeenCalledTimes(3)
})
