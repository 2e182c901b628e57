import { expect, test } from 'vitest'
import { dayText, momentText, parseDay, PERIODS } from './dates'

test.each([
  ['近一周', '2024-1-3', '2023-12-27'],
  ['近一个月', '2024-1-31', '2023-12-31'],
  ['近一个月', '2024-3-31', '2024-2-29'],
  ['近一个月', '2024-3-30', '2024-2-28'],
  ['近一个月', '2024-3-05', '2024-2-5'],
  ['近三个月', '2024-1-31', '2023-10-31'],
  ['近三个月', '2023-5-29', '2023-2-26'],
  ['近三个月', '2023-5-28', '2023-2-28'],
  ['近三个月', '2023-5-31', '2023-2-28'],
])('the period "%s" on %s starts on %s', (period, today, start) => {
  const found = PERIODS.find(({ name }) => name === period)!
  expect(dayText(found.start(parseDay(today)))).toBe(start)
})

test('times have no leading zeros', () =>
  expect(momentText(new Date(2024, 2, 5, 9, 7, 3).getTime())).toBe('2024-3-5 9:7:3'))
