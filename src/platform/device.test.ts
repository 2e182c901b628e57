/*
 * Checks which links `device.openUrl` hands to the global `open`, here replaced by a mock.
 */
import { expect, test, vi } from 'vitest'
import { device } from './device'

test('links with an unsafe or unknown scheme are not opened', async () => {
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
  // The uppercase scheme passes unchanged; the other five links never reach `open`.
  expect(open.mock.calls.map(([link]) => link)).toEqual(['https://a.test/b', 'HTTP://a.test'])
})
