import { expect, test, vi } from 'vitest'
import { shallowRef } from 'vue'
import type { Question } from './over'
import { privacyAgreed } from './privacy'

const ask = vi.hoisted(() => vi.fn<(question: Question) => Promise<boolean>>())
const quit = vi.hoisted(() => vi.fn())
const kept = vi.hoisted(() => new Map<string, string>())
const top = shallowRef('start')
const read: string[] = []

vi.mock('./over', () => ({ ask }))
vi.mock('./registry', () => ({ allKnown: async () => {} }))
vi.mock('../platform/device', () => ({ device: { quit } }))
vi.mock('../platform/storage', () => ({ storage: { get: (key: string) => kept.get(key), set: kept.set.bind(kept) } }))
vi.mock('./navigation', () => ({
  screens: { top: () => top.value },
  open(path: string) {
    read.push((top.value = path))
    setTimeout(() => (top.value = 'start'))
  },
}))

test('the question about privacy stands again after a refusal and after its papers, and never once agreed to', async () => {
  ask.mockResolvedValueOnce(false)
  expect(await privacyAgreed()).toBe(false)
  expect(quit).toHaveBeenCalledOnce()

  ask.mockImplementationOnce(async ({ links }) => {
    links!['《隐私声明》']!()
    return false
  })
  ask.mockResolvedValueOnce(true)
  expect(await privacyAgreed()).toBe(true)
  expect(read).toEqual(['/subPages/views/personal/statement'])
  expect(quit).toHaveBeenCalledOnce()

  expect(await privacyAgreed()).toBe(true)
  expect(ask).toHaveBeenCalledTimes(3)
})
