/** Number of mails that a user has sent on one day, or for one industry. */
export interface MailCount {
  uid: string | number
  total: number
}
export interface DayCount extends MailCount {
  ltm_day: number
}
export interface IndustryCount extends MailCount {
  prod: string
}

export interface Month {
  year: number
  month: number
  /** Number of days in the month; in the current month, only those up to today. */
  days: number
}

/** Returns the current month and the five before it, latest first. */
export function lastMonths(now: number): Month[] {
  const today = new Date(now)
  return [0, 1, 2, 3, 4, 5].map((back) => {
    const last = back ? new Date(today.getFullYear(), today.getMonth() - back + 1, 0) : today
    return { year: last.getFullYear(), month: last.getMonth() + 1, days: last.getDate() }
  })
}

/** Returns the start of a day. If `day` is one more than the month has, returns the start of the next month. */
export const startOfDay = ({ year, month }: Month, day: number): Date => new Date(year, month - 1, day)

const sum = (counts: MailCount[]): number => counts.reduce((all, { total }) => all + (Number(total) || 0), 0)

/** Returns how many mails were sent in a month. `from` and `to`: first and last day of the month that are counted. */
export function countMails(counts: DayCount[], month: Month, from = 1, to = month.days): number {
  const [begin, end] = [Number(startOfDay(month, from)), Number(startOfDay(month, to + 1))]
  return sum(counts.filter(({ ltm_day }) => ltm_day >= begin && ltm_day < end))
}

/** Returns the number of mails for each industry, in the order in which the industries first appear in `counts`. */
export const mailsByIndustry = (counts: IndustryCount[]): [prod: string, total: number][] =>
  [...new Set(counts.map(({ prod }) => prod))].map((word) => [word, sum(counts.filter(({ prod }) => prod === word))])
