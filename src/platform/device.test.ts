import { expect, test, vi } from 'vitest'
import { device } from './device'

test('only web addresses and telephone numbers leave the app', async () => {
  const open = vi.fn()
  vi.stubGlobal('open', open)
  const links = [
    'https://a.test/b',
    'HTTP://a.test',
    'javascript:alert(1)',
    'intent://pay',
    'file:///etc',
    ' https:x',
    '',
  ]
  for (const link of links) await device.openUrl(link)
  expect(open.mock.calls.map(([link]) => link)).toEqual(['https://a.test/b', 'HTTP://a.test'])
})
