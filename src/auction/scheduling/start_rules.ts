import { isWorkday } from 'chinese-days'

/** Bidding began on these days, though the state's calendar has them as holidays. */
const OPEN = ['2020-01-31', '2020-02-01', '2021-01-31']
const [FIRST_HOUR, LAST_HOUR] = [9, 18]

/** The moment of a date (2026-10-09) and a time (14:30) where the seller is. */
export const parseStartTime = (date: string, time: string): number => new Date(`${date}T${time}`).getTime()

/** Whether bidding can begin on a date; if not, which kind of day it is. */
export function dayOffName(date: string): '周末' | '法定节假日' | undefined {
  const noon = new Date(`${date}T12:00`) // a date alone is read as midnight in London: the day before, in America
  if (isWorkday(noon) || OPEN.includes(date)) return undefined
  return [0, 6].includes(noon.getDay()) ? '周末' : '法定节假日'
}

/** Why bidding can't begin then, whatever the day on which it is asked. */
export function startTimeError(date: string, time: string): string | undefined {
  const day = dayOffName(date)
  if (day) return `对不起，您所选择的日期为${day}，无法上架，请重新选择上架日期`
  const hour = Number(time.slice(0, 2))
  if (hour < FIRST_HOUR || hour > LAST_HOUR) return '对不起，上架时间只支持 9:00 - 18:59，请重新选择上架时间'
  return undefined
}

/** Minutes in words: the two largest units, but no minutes beside days. */
export function min_to_day(minutes: number): string {
  const [days, hours, rest] = [Math.floor(minutes / 1_440), Math.floor(minutes / 60) % 24, minutes % 60]
  if (days) return `${days}天${hours ? `${hours}小时` : ''}`
  return `${hours ? `${hours}小时` : ''}${rest ? `${rest}分` : ''}`
}
