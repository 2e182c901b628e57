import { isWorkday } from 'chinese-days'

/** Past exceptions: on these days bidding could start, although they were official days off. */
const OPEN = ['2020-01-31', '2020-02-01', '2021-01-31']
const [FIRST_HOUR, LAST_HOUR] = [9, 18]

/** Returns the timestamp of a date (2026-10-09) and a time (14:30) in the phone's time zone. */
export const parseStartTime = (date: string, time: string): number => new Date(`${date}T${time}`).getTime()

/** Returns why bidding can't start on a date: a weekend or a public holiday. `undefined` if it can. */
export function dayOffName(date: string): '周末' | '法定节假日' | undefined {
  // A date without a time would be read as midnight UTC, which is still the day before in America.
  const noon = new Date(`${date}T12:00`)
  if (isWorkday(noon) || OPEN.includes(date)) return undefined
  return [0, 6].includes(noon.getDay()) ? '周末' : '法定节假日'
}

/**
 * Returns the error message if bidding can't start on this day or at this hour. Doesn't check whether the time has
 * already passed.
 */
export function startTimeError(date: string, time: string): string | undefined {
  const day = dayOffName(date)
  if (day) return `对不起，您所选择的日期为${day}，无法上架，请重新选择上架日期`
  const hour = Number(time.slice(0, 2))
  if (hour < FIRST_HOUR || hour > LAST_HOUR) return '对不起，上架时间只支持 9:00 - 18:59，请重新选择上架时间'
  return undefined
}

/** Formats minutes as "1小时30分" or "1天1小时". From one day on, the minutes are left out. */
export function min_to_day(minutes: number): string {
  const [days, hours, rest] = [Math.floor(minutes / 1_440), Math.floor(minutes / 60) % 24, minutes % 60]
  if (days) return `${days}天${hours ? `${hours}小时` : ''}`
  return `${hours ? `${hours}小时` : ''}${rest ? `${rest}分` : ''}`
}
