const HOUR = 3_600_000
const [FROM, TO] = [8 * HOUR, 18 * HOUR]

/** Returns a text with the time until bidding starts or ends, by the clock of the device. */
export function biddingHoursText(now: Date): string {
  const clock = (now.getHours() * 3_600 + now.getMinutes() * 60 + now.getSeconds()) * 1_000
  if (clock > TO) return '今日竞价已结束，竞价时间为每天8:00-18:00'
  if (clock < FROM) return `竞价即将开始，还有${time_t(FROM - clock)}`
  return `竞价进行中，距离竞价结束还有${time_t(TO - clock)}`
}

function time_t(left: number): string {
  if (left <= 0) return ''
  const seconds = left / 1_000
  return `${Math.floor(seconds / 3_600)}时${Math.floor(seconds / 60) % 60}分${seconds % 60}秒`
}
