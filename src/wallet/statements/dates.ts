/** A day as the statements write it: 2024-3-5. */
export const dayText = (date: Date): string => [date.getFullYear(), date.getMonth() + 1, date.getDate()].join('-')

/** A moment, no number with a leading zero: 2024-3-5 9:7:3. */
export function momentText(ms: number): string {
  const date = new Date(ms)
  return `${dayText(date)} ${[date.getHours(), date.getMinutes(), date.getSeconds()].join(':')}`
}
