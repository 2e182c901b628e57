import { monotonicNow } from '../shell/monotonic_clock'

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** The servers' time minus `monotonicNow()`, in ms. Undefined until a response has contained `server_time`. */
let serverOffset: number | undefined

export function setServerTime(server_time: number | undefined): void {
  if (server_time && server_time > 0) serverOffset = server_time - monotonicNow()
}

/** Returns the current time of the servers, in ms. Compare deadlines with this, because the device's clock can be wrong. */
export const s_time = (): number => (serverOffset === undefined ? Date.now() : monotonicNow() + serverOffset)

/** Formats a remaining time, starting with its largest unit: "01分00秒". Returns "" when the time is over. */
export function changeTime(ms: number): string {
  if (ms <= 0) return ''
  const seconds = Math.floor(ms / 1_000)
  const parts = [Math.floor(seconds / 86_400), Math.floor(seconds / 3_600) % 24, Math.floor(seconds / 60) % 60]
  const [days, hours, minutes] = parts as [number, number, number]
  return (
    (days ? `${days}天` : '') +
    (days || hours ? `${twoDigits(hours)}小时` : '') +
    (days || hours || minutes ? `${twoDigits(minutes)}分` : '') +
    `${twoDigits(seconds % 60)}秒`
  )
}

type Moment = number | string | Date | null | undefined

/**
 * Converts a time from the servers to a date. The servers send ms (as a number or a text) or "2024-01-05 07:08:09", which
 * iOS parses only with a "T" in place of the space.
 */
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

/** Formats a time in the device's time zone. Returns "" for a missing or invalid time. */
export function timestampToTime(time: Moment, format: keyof typeof FORMATS = 'time'): string {
  const date = dateOf(time)
  if (!time || isNaN(date.getTime())) return ''
  const parts: Record<string, string> = {
    Y: String(date.getFullYear()),
    M: twoDigits(date.getMonth() + 1),
    D: twoDigits(date.getDate()),
    h: twoDigits(date.getHours()),
    m: twoDigits(date.getMinutes()),
    s: twoDigits(date.getSeconds()),
  }
  return FORMATS[format].replace(/[YMDhms]/g, (letter) => parts[letter]!)
}

/** Formats a time to the second, for receipts and orders. */
export const timestampToTime2 = (time?: number | string | null): string => timestampToTime(time)

/** Formats a time to the minute, for lists. */
export const timestampToTime3 = (time?: number | string | null): string => timestampToTime(time, 'minute')

/** Formats a day as digits that can be compared: "20260105". */
export const fmtDateNum = (time: number | Date): string => timestampToTime(time, 'number')

/** Formats a day as "2024年1月5日". Returns "" for an invalid time. */
export function formatDateByDateObj(time: number | string | Date): string {
  const date = dateOf(time)
  if (isNaN(date.getTime())) return ''
  return `${date.getFullYear()}年${date.getMonth() + 1}月${date.getDate()}日`
}
