/*
 * Checks the arrival times and the shortened service text that notices show.
 */
import { expect, test } from 'vitest'
import { getTimer, noticeBody } from './notice'

// Yesterday is found by calendar day, so it also works across a month or year boundary.
test.each([
  ['2026-03-01 00:10', '2026-02-28 09:05', '昨天 09:05'],
  ['2026-01-01 12:00', '2025-12-31 23:59', '昨天 23:59'],
  ['2026-03-10 09:41', '2026-03-10 00:00', '今天 00:00'],
  ['2026-03-10 09:41', '2026-03-08 18:02', '03-08 18:02'],
  ['2026-01-02 09:41', '2025-12-31 18:02', '2025-12-31 18:02'],
])('at %s, the time %s is shown as "%s"', (now, came, label) =>
  expect(getTimer(new Date(came).getTime(), new Date(now).getTime())).toBe(label),
)

// With a three-digit id the sentence has exactly 20 characters and stays whole; a fourth digit
// makes 21.
test.each([
  [123, '您购买的编号为：123的平台服务已经完成'],
  [1234, '您购买的编号为：1234的平台服务已经完 ...'],
])('the text about service %i is cut off after twenty characters', (id_ref, body) =>
  expect(noticeBody({ type_msg: 23, id_ref, text: '<b>unused</b>' })).toBe(body),
)
