/** A day as the statements write it: 2024-3-5. */
export const dayText = (date: Date): string => [date.getFullYear(), date.getMonth() + 1, date.getDate()].join('-')

/** A moment, no number with a leading zero: 2024-3-5 9:7:3. Its milliseconds can come as a text; no moment is the empty one. */
export function momentText(ms: number | string): string {
  if (!Number(ms)) return ''
  const date = new Date(Number(ms))
  return `${dayText(date)} ${[date.getHours(), date.getMinutes(), date.getSeconds()].join(':')}`
}

/** Local midnight of a day that is written so, also with the zeros of a date picker. */
export function parseDay(text: string): Date {
  const [year, month, day] = text.split('-').map(Number)
  return new Date(year!, month! - 1, day)
}

/** The same day so many months ago. Where that month is shorter, its end is counted back from as this month's is. */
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
