import { monotonicNow } from '../shell/monotonic_clock'

const two = (value: number) => String(value).padStart(2, '0')

/** How far the servers' clock is ahead of this one, as last measured from an answer's `server_time`; before that not known. */
let diff: number | undefined

export function setServerTime(server_time: number | undefined): void {
  if (server_time && server_time > 0) diff = server_time - monotonicNow()
}

/** The servers' present time, against which deadlines run. */
export const s_time = (): number => (diff === undefined ? Date.now() : monotonicNow() + diff)

/** What is left of a time, from its largest unit on; nothing once it is over. */
export function changeTime(ms: number): string {
  if (ms <= 0) return ''
  const seconds = Math.floor(ms / 1_000)
  const parts = [Math.floor(seconds / 86_400), Math.floor(seconds / 3_600) % 24, Math.floor(seconds / 60) % 60]
  const [days, hours, minutes] = parts as [number, number, number]
  return (
    (days ? `${days}天` : '') +
    (days || hours ? `${two(hours)}小时` : '') +
    (days || hours || minutes ? `${two(minutes)}分` : '') +
    `${two(seconds % 60)}秒`
  )
}

type Moment = number | string | Date | null | undefined

/** A moment may come as milliseconds, also in a text, or as written: "2024-01-05 07:08:09", which iOS reads only with a T. */
function dateOf(time: Moment): Date {
  if (typeof time !== 'string') return new Date(time ?? NaN)
  return new Date(/^\d+$/.test(time) ? Number(time) : time.replace(/^(\d{4}-\d\d-\d\d) /, '$1T'))
}

const FORMATS = {
  time: 'Y-M-D h:m:s',
  minute: 'Y-M-D h:m',
  day: 'Y-M-D',
  ymd: 'Y-M-D',
  ymdd: 'Y.M.D',
  'ymd/': 'Y/M/D',
  month: 'Y-M-',
  year: 'Y-',
  number: 'YMD',
}

/** A moment in local time; no moment is the empty text. */
export function timestampToTime(time: Moment, format: keyof typeof FORMATS = 'time'): string {
  const date = dateOf(time)
  if (!time || isNaN(date.getTime())) return ''
  const parts: Record<string, string> = {
    Y: String(date.getFullYear()),
    M: two(date.getMonth() + 1),
    D: two(date.getDate()),
    h: two(date.getHours()),
    m: two(date.getMinutes()),
    s: two(date.getSeconds()),
  }
  return FORMATS[format].replace(/[YMDhms]/g, (letter) => parts[letter]!)
}

/** On receipts and in orders. */
export const timestampToTime2 = (time?: number | string | null): string => timestampToTime(time)

/** In lists. */
export const timestampToTime3 = (time?: number | string | null): string => timestampToTime(time, 'minute')

/** The day as a number that can be compared: 20260105. */
export const fmtDateNum = (time: number | Date): string => timestampToTime(time, 'number')

/** The day in words: 2024年1月5日. No moment is the empty text. */
export function formatDateByDateObj(time: number | string | Date): string {
  const date = dateOf(time)
  if (isNaN(date.getTime())) return ''
  return `${date.getFullYear()}年${date.getMonth() + 1}月${date.getDate()}日`
}
