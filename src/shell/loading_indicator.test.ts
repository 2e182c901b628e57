import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { dialogs } from './dialogs'
import { setUloadingNum, setUloadingText, showLoadingWhile, uloading } from './loading_indicator'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  for (const slot in uloading) setUloadingText(slot, '')
  vi.runAllTimers()
  vi.useRealTimers()
})

test('the indicator shows the text of the highest slot in use, and "null" in a higher slot hides it', () => {
  setUloadingText('uloading11', '加载中')
  expect(dialogs.loadingText).toBe('') // there are only five slots so far
  setUloadingNum(20)
  setUloadingText('uloading11', '加载中')
  setUloadingText('uloading12', 'notShow')
  expect(dialogs.loadingText).toBe('加载中')
  setUloadingText('uloading12', 'null')
  vi.advanceTimersByTime(99)
  expect(dialogs.loadingText).toBe('加载中')
  vi.advanceTimersByTime(1)
  expect(dialogs.loadingText).toBe('')
})

test('the indicator does not flicker between two steps, and hides when the last one has ended', async () => {
  let failed = () => {}
  const first = showLoadingWhile('登录中', Promise.resolve(1))
  const second = showLoadingWhile('正在上传图片', new Promise((_, fail) => (failed = () => fail(new Error()))))
  await first
  vi.advanceTimersByTime(500)
  expect(dialogs.loadingText).toBe('正在上传图片')
  failed()
  await expect(second).rejects.toThrow()
  const third = showLoadingWhile('加载中', Promise.resolve(3))
  vi.advanceTimersByTime(50)
  expect(dialogs.loadingText).toBe('加载中')
  expect(await third).toBe(3)
  vi.advanceTimersByTime(100)
  expect(dialogs.loadingText).toBe('')
})
