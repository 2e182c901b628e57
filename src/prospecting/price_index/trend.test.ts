import { expect, test } from 'vitest'
import { dayOf, periodOf, priceTrend, stockTrend } from './index_figures'
import { offerAge } from './records'
import { averageOf, axisDays, priceVerdict, thinOut } from './trend'

const DAY = 86_400_000
const NOW = new Date(2026, 2, 10, 12).getTime()

test.each([
  [NOW + DAY, '今天'],
  [NOW - DAY + 1, '今天'],
  [NOW - 25 * 3_600_000, '2天内'],
  [NOW - 2 * DAY, '7天内'],
  [NOW - 7 * DAY, '2026-3-3'],
  [1_262_306_692_000, ''],
  [undefined, ''],
])('the age of a price from %s is shown as "%s"', (date_p, age) => {
  expect(offerAge(date_p, NOW)).toBe(age)
})

test('a period ends yesterday, and its days have no leading zero', () => {
  expect(periodOf(7, NOW)).toBe('最近7天 2026-03-3 ~2026-03-9')
  expect(dayOf(null)).toBe('')
})

test('dates are in the time zone of China, even at midnight there', () => {
  expect(dayOf(Date.parse('2026-03-09T00:00+08:00'))).toBe('2026-03-9')
  expect(dayOf(Date.parse('2026-03-09T23:59+08:00'))).toBe('2026-03-9')
})

test('the average of a constant price is exactly that price', () => {
  expect(averageOf(Array(30).fill(5.86))).toBe(5.86)
})

test('a long line is reduced to fewer points, but keeps its ends and all peaks, in order', () => {
  const values = Array.from({ length: 730 }, (_, n) => 5 + Math.sin(n / 40))
  values[301] = 99
  values[302] = 1
  const outline = thinOut(values)
  expect(outline.length).toBeLessThanOrEqual(202)
  expect(outline).toEqual(
    expect.arrayContaining([
      [0, values[0]],
      [301, 99],
      [302, 1],
      [729, values[729]],
    ]),
  )
  expect(outline.map(([day]) => day)).toEqual([...new Set(outline.map(([day]) => day))].sort((a, b) => a - b))
  expect(thinOut([3, 1, 2])).toEqual([
    [0, 3],
    [1, 1],
    [2, 2],
  ])
})

test('the stock chart includes the latest day, and the price chart leaves out days without a price', () => {
  const points = Array.from({ length: 730 }, (_, n) => ({ code: '', date_p: NOW + n * DAY, price: n % 2, quantity: n }))
  const { values } = stockTrend(points).lines[0]!
  expect(values.length).toBeLessThanOrEqual(24)
  expect(values.at(-1)).toBe(729)
  expect(new Set(priceTrend(points).lines[0]!.values)).toEqual(new Set([0.0001]))
})

test.each([
  [[10, 10, 7], '低于均价22%'],
  [[5, 5, 8], '高于均价33%'],
  [[5, 5], '与均价持平'],
  [[5], undefined],
  [[], undefined],
])('the label for the prices %j compares the last one with the average: %s', (values, words) => {
  expect(priceVerdict(values)?.words).toBe(words)
})

test('up to four days are labelled, including the first and the last', () => {
  expect([1, 2, 7, 730].map(axisDays)).toEqual([[0], [0, 1], [0, 2, 4, 6], [0, 243, 486, 729]])
})
