import { expect, test } from 'vitest'
import { windowStorage } from '../platform/storage'
import { lastingStorage, oneTimeStorage, visitStorage } from './screen_storage'

const kept = new Map<string, string>()
Object.assign(windowStorage, {
  get: (key: string) => kept.get(key) ?? '',
  set: (key: string, value: string) => kept.set(key, value),
  remove: (key: string) => kept.delete(key),
})

test('what was left for a visit is found by that visit alone, each time it looks', () => {
  const chosen = visitStorage<{ data: number[] }>('chosen')
  const first = chosen.save({ data: [1] })!
  const second = chosen.save({ data: [2] })!
  expect(first).toMatch(/^[1-9]\d{0,14}$/)
  expect([first, undefined, '', 'undefined'].map(chosen.read)).toEqual([undefined, undefined, undefined, undefined])
  expect([chosen.read(second)?.data, chosen.read(second)?.data]).toEqual([[2], [2]])
  expect(chosen.save({ data: [3] }, '7')).toBe('7')
  expect(chosen.read('7')?.data).toEqual([3])
})

test('what is read once is gone, what lasts stays', () => {
  const [mail, draft] = [oneTimeStorage<{ to: number }>('mail'), lastingStorage<{ to: number }>('draft')]
  mail.save({ to: 1 })
  draft.save({ to: 2 })
  expect([mail.take(), mail.take()]).toEqual([{ to: 1 }, undefined])
  expect([draft.read(), draft.read()]).toEqual([{ to: 2 }, { to: 2 }])
})

test.each(['', 'null', '5', '{"data":'])('%j is no record', (text) => {
  kept.set('chosen', text)
  expect([visitStorage('chosen').read('1'), lastingStorage('chosen').read(), oneTimeStorage('chosen').take()]).toEqual(
    Array(3).fill(undefined),
  )
})
