/** Formats a day without leading zeros: 2024-3-5. */
export const dayText = (date: Date): string => [date.getFullYear(), date.getMonth() + 1, date.getDate()].join('-')

/** Formats a time without leading zeros: 2024-3-5 9:7:3. `ms` may be a text. Returns '' if it is 0 or empty. */
export function momentText(ms: number | string): string {
  if (!Number(ms)) return ''
  const date = new Date(Number(ms))
  return `${dayText(date)} ${[date.getHours(), date.getMinutes(), date.getSeconds()].join(':')}`
}

/** Returns local midnight of a day that is written as 2024-3-5 or 2024-03-05. */
export function parseDay(text: string): Date {
  const [year, month, day] = text.split('-').map(Number)
  return new Date(year!, month! - 1, day)
}

/**
 * Returns the same day some months ago. If that month is too short, the result has the same distance from the month's
 * end: 29 May is two days before the end of May, so three months earlier is 26 February.
 */
function monthsAgo(today: Date, months: number): Date {
  const [year, month, day] = [today.getFullYear(), today.getMonth(), today.getDate()]
  const last = new Date(year, month - months + 1, 0)
  if (last.getDate() >= day) return new Date(year, month - months, day)
  const toTheEnd = new Date(year, month + 1, 0).getDate() - day
  return new Date(last.getFullYear(), last.getMonth(), last.getDate() - toTheEnd)
}

export const PERIODS: { name: string; start: (today: Date) => Date }[] = [
  { name: '近一周', start: (today) => new Date(today.getFullYear(), today.getMonth(), today.getDate() - 7) },
  { name: '近一个月', start: (today) => monthsAgo(today, 1) },
  { name: '近三个月', start: (today) => monthsAgo(today, 3) },
]
