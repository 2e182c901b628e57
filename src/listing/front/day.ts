import { timestampToTime } from '../../common/time'

/** The day of something that happened, as a heading. */
export function dayOf(moment: number, now = new Date()): string {
  const day = timestampToTime(moment, 'ymd/')
  const ago = (days: number) =>
    timestampToTime(new Date(now.getFullYear(), now.getMonth(), now.getDate() - days), 'ymd/')
  return day === ago(0) ? '今天' : day === ago(1) ? '昨天' : day
}
