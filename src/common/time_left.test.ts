import { expect, test } from 'vitest'
import { timeDifference, timeLeftText } from './time_left'

const now = 1_800_000_000_000

test.each([
  [90_061_000, '天 小时 分 秒', '1天01小时01分01秒'],
  [90_061_999, '天 小时 分', '1天01小时01分'],
  [30 * 3_600_000, '小时 分 秒', '30小时00分00秒'], // without days in `units`, the hours go beyond 24
  [-1, '天 小时 分 秒', '0天00小时00分00秒'],
])('%i ms in the units "%s" are shown as "%s"', (ms, units, text) =>
  expect(timeLeftText(now + ms, now, units)).toBe(text),
)

test('an unknown end time counts as passed', () => {
  for (const target of [undefined, NaN]) expect(timeDifference(target, now, '天')).toEqual([['0', '天']])
})
