import { expect, test } from 'vitest'
import { windowStorage } from '../platform/storage'
import { lastingStorage, oneTimeStorage, visitStorage } from './screen_storage'

const storedTexts = new Map<string, string>()
Object.assign(windowStorage, {
  get: (key: string) => storedTexts.get(key) ?? '',
  set: (key: string, value: string) => storedTexts.set(key, value),
  remove: (key: string) => storedTexts.delete(key),
})

test('data saved for one visit can be read only with its visit id, and repeatedly', () => {
  const chosen = visitStorage<{ data: number[] }>('chosen')
  const first = chosen.save({ data: [1] })!
  const second = chosen.save({ data: [2] })!
  expect(first).toMatch(/^[1-9]\d{0,14}$/)
  expect([first, undefined, '', 'undefined'].map(chosen.read)).toEqual([undefined, undefined, undefined, undefined])
  expect([chosen.read(second)?.data, chosen.read(second)?.data]).toEqual([[2], [2]])
  expect(chosen.save({ data: [3] }, '7')).toBe('7')
  expect(chosen.read('7')?.data).toEqual([3])
})

test('one-time data is removed when it is taken, lasting data stays', () => {
  const [mail, draft] = [oneTimeStorage<{ to: number }>('mail'), lastingStorage<{ to: number }>('draft')]
  mail.save({ to: 1 })
  draft.save({ to: 2 })
  expect([mail.take(), mail.take()]).toEqual([{ to: 1 }, undefined])
  expect([draft.read(), draft.read()]).toEqual([{ to: 2 }, { to: 2 }])
})

test.each(['', 'null', '5', '{"data":'])('the stored text %j counts as no data', (text) => {
  storedTexts.set('chosen', text)
  expect([visitStorage('chosen').read('1'), lastingStorage('chosen').read(), oneTimeStorage('chosen').take()]).toEqual(
    Array(3).fill(undefined),
  )
})
