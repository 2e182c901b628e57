/** Mails that somebody sent: on a day, or for an industry. */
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
  /** How many of its days there have been. */
  days: number
}

/** This month, and before it the five others that the figures reach back to. */
export function lastMonths(now: number): Month[] {
  const today = new Date(now)
  return [0, 1, 2, 3, 4, 5].map((back) => {
    const last = back ? new Date(today.getFullYear(), today.getMonth() - back + 1, 0) : today
    return { year: last.getFullYear(), month: last.getMonth() + 1, days: last.getDate() }
  })
}

/** When a day begins; the day after the last one begins the next month. */
export const startOfDay = ({ year, month }: Month, day: number): Date => new Date(year, month - 1, day)

const sum = (counts: MailCount[]): number => counts.reduce((all, { total }) => all + (Number(total) || 0), 0)

/** How many mails went out from one day of a month to another, both included. */
export function countMails(counts: DayCount[], month: Month, from = 1, to = month.days): number {
  const [begin, end] = [Number(startOfDay(month, from)), Number(startOfDay(month, to + 1))]
  return sum(counts.filter(({ ltm_day }) => ltm_day >= begin && ltm_day < end))
}

/** How many mails went out for each industry, in the order in which they come first. */
export const mailsByIndustry = (counts: IndustryCount[]): [prod: string, total: number][] =>
  [...new Set(counts.map(({ prod }) => prod))].map((word) => [word, sum(counts.filter(({ prod }) => prod === word))])
