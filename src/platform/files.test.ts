import { expect, test, vi } from 'vitest'
import { fileNameOf, files } from './files'

test.each([
  ['https://files.example/a/%E8%A7%84%E6%A0%BC%E4%B9%A6.pdf?v=1/2', '规格书.pdf'],
  ['https://files.example/a/..%2F..%2Fsecret.pdf', '.._.._secret.pdf'],
  ['https://files.example/a/100%.pdf', '100%.pdf'],
  ['https://files.example/a/', 'file'],
])('the file name of %s is %s', (url, name) => {
  expect(fileNameOf(url)).toBe(name)
})

test('a download without a response fails after a minute', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  const path = files.download('https://files.example/a.pdf')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await path).toBeUndefined()
  vi.useRealTimers()
})
