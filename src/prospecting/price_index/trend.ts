/** Data of a chart: the date labels, and for each line one value per day. */
export interface Trend {
  days: string[]
  lines: { name: string; color: string; values: number[] }[]
}

/**
 * Returns the average, rounded to twelve digits. Otherwise, the average of a constant price could differ slightly from
 * that price.
 */
export const averageOf = (values: number[]): number =>
  Number((values.reduce((sum, value) => sum + value, 0) / values.length).toPrecision(12))

/** Compares the latest price with the average, so that a buyer sees whether it is a good price. */
export function priceVerdict(values: number[]): { words: string; look: 'good' | 'warn' | '' } | undefined {
  if (values.length < 2) return undefined
  const percent = Math.round((values.at(-1)! / averageOf(values) - 1) * 100)
  if (Math.abs(percent) < 3) return { words: '与均价持平', look: '' }
  return percent < 0 ? { words: `低于均价${-percent}%`, look: 'good' } : { words: `高于均价${percent}%`, look: 'warn' }
}

/**
 * Reduces a long line to about `most` points, as a phone can't show more. To keep all peaks, it takes both ends of the
 * line, and the lowest and the highest value of each section.
 */
export function thinOut(values: number[], most = 200): [day: number, value: number][] {
  const all = values.map((value, day): [number, number] => [day, value])
  if (all.length <= most) return all
  const sectionLength = Math.ceil(all.length / (most / 2))
  const points = [all[0]!]
  for (let from = 1; from < all.length - 1; from += sectionLength) {
    const section = all.slice(from, Math.min(from + sectionLength, all.length - 1))
    const low = section.reduce((a, b) => (b[1] < a[1] ? b : a))
    const high = section.reduce((a, b) => (b[1] > a[1] ? b : a))
    points.push(...(low === high ? [low] : low[0] < high[0] ? [low, high] : [high, low]))
  }
  return [...points, all.at(-1)!]
}

/** Returns the indexes of up to four evenly spaced days, whose dates label the axis. */
export const axisDays = (count: number): number[] => [
  ...new Set([0, 1, 2, 3].map((n) => Math.round(((count - 1) * n) / 3))),
]
