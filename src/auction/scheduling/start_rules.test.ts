/*
 * Checks on which dates and at which hours bidding may start and how minutes are worded, repeating
 * the day-off check in time zones on both sides of UTC.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { dayOffName, min_to_day, startTimeError } from './start_rules'

test.each([
  ['2021-10-07', '10:00', '法定节假日'],
  ['2021-10-09', '10:00', undefined], // a Saturday that is an official workday
  ['2021-10-10', '10:00', '周末'],
  ['2021-01-31', '10:00', undefined],
  ['2026-10-01', '10:00', '法定节假日'],
  ['2026-10-10', '10:00', undefined],
  ['2026-12-31', '09:00', undefined],
  ['2026-12-31', '18:59', undefined],
  ['2026-12-31', '08:59', '9:00 - 18:59'],
  ['2026-12-31', '19:00', '9:00 - 18:59'],
  ['2050-01-03', '12:00', undefined], // the holidays of 2050 aren't known yet
  ['2050-01-01', '12:00', '周末'],
])('the error for bidding that starts on %s at %s: %s', (date, time, why) => {
  if (why) expect(startTimeError(date, time)).toContain(why)
  else expect(startTimeError(date, time)).toBeUndefined()
})

afterEach(vi.unstubAllEnvs)
test.each(['America/Los_Angeles', 'Pacific/Auckland'])('in the time zone %s, the same dates are days off', (zone) => {
  vi.stubEnv('TZ', zone)
  // Guards the test itself: with an offset of 0, the stubbed zone would not have taken effect.
  expect(new Date(2027, 0, 2).getTimezoneOffset()).not.toBe(0)
  // Read as midnight UTC, Monday 2027-01-04 would still be Sunday in Los Angeles. Spreading
  // `Array(3)` gives three `undefined`, so only the Saturday counts as a day off.
  expect(['2027-01-02', '2027-01-04', '2026-10-08', '2026-10-10'].map(dayOffName)).toEqual(['周末', ...Array(3)])
})

test.each([
  [1_440, '1天'],
  [1_470, '1天'],
  [1_500, '1天1小时'],
  [90, '1小时30分'],
  [60, '1小时'],
  [45, '45分'],
  [0, ''],
])('%i minutes are "%s"', (minutes, text) => expect(min_to_day(minutes)).toBe(text))
