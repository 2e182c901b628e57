import { expect, test } from 'vitest'
import { changeTime, fmtDateNum, formatDateByDateObj, timestampToTime } from './time'

test.each([
  [999, '00秒'],
  [60_000, '01分00秒'],
  [3_600_000, '01小时00分00秒'],
  [86_400_000, '1天00小时00分00秒'],
  [90_061_000, '1天01小时01分01秒'],
  [0, ''],
  [-5, ''],
])('a remaining time of %i ms is shown as "%s"', (ms, text) => expect(changeTime(ms)).toBe(text))

test('times are formatted in local time, and a missing time as an empty text', () => {
  const moment = new Date(2024, 0, 5, 7, 8, 9)
  expect(timestampToTime(moment.getTime())).toBe('2024-01-05 07:08:09')
  expect(timestampToTime(String(moment.getTime()), 'ymd/')).toBe('2024/01/05')
  expect(timestampToTime('2024-01-05 07:08:09')).toBe('2024-01-05 07:08:09')
  expect(timestampToTime(0)).toBe('')
  expect(fmtDateNum(moment)).toBe('20240105')
  expect(formatDateByDateObj(moment)).toBe('2024年1月5日')
})
