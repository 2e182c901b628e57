import { expect, test } from 'vitest'
import { countMails, type DayCount, lastMonths, mailsByIndustry } from './mail_counts'

const at = (year: number, month: number, day: number, hour = 0) => +new Date(year, month - 1, day, hour)

test('the current month, up to today, and the five months before it are listed, even on the 31st', () => {
  const months = (now: number) => lastMonths(now).map(({ year, month, days }) => [year, month, days])
  expect(months(at(2026, 2, 1, 9))).toEqual([
    [2026, 2, 1],
    [2026, 1, 31],
    [2025, 12, 31],
    [2025, 11, 30],
    [2025, 10, 31],
    [2025, 9, 30],
  ])
  expect(months(at(2024, 3, 31, 23)).slice(0, 2)).toEqual([
    [2024, 3, 31],
    [2024, 2, 29],
  ])
})

test('a mail counts for the day and the month in which it was sent, and mails dated after today are ignored', () => {
  const counts: DayCount[] = [
    { uid: 'a', ltm_day: at(2026, 2, 28), total: 1 },
    { uid: 'a', ltm_day: at(2026, 3, 1), total: 10 },
    { uid: 'b', ltm_day: at(2026, 3, 9, 23), total: 100 },
    { uid: 'b', ltm_day: at(2026, 3, 11), total: 1_000 },
  ]
  const [march, february] = lastMonths(at(2026, 3, 10, 12))
  expect([countMails(counts, march!), countMails(counts, february!)]).toEqual([110, 1])
  expect([8, 9, 10].map((day) => countMails(counts, march!, day, day))).toEqual([0, 100, 0])
})

test('the mails of several users for one industry are added up', () => {
  const counts = ['照明', '电源', '照明'].map((prod, n) => ({ uid: n, prod, total: 10 ** n }))
  expect(mailsByIndustry(counts)).toEqual([
    ['照明', 101],
    ['电源', 10],
  ])
})
