/** What a chart shows: for each day a value of each line. */
export interface Trend {
  days: string[]
  lines: { name: string; color: string; values: number[] }[]
}

/**
 * What a price is measured by: the average of all its days. Twelve digits, because sums of decimals leave a trace behind:
 * a price that never moved would stand beside its own average.
 */
export const averageOf = (values: number[]): number =>
  Number((values.reduce((sum, value) => sum + value, 0) / values.length).toPrecision(12))

/** How the latest price stands to the average, which tells a buyer whether it is a good one. */
export function priceVerdict(values: number[]): { words: string; look: 'good' | 'warn' | '' } | undefined {
  if (values.length < 2) return undefined
  const percent = Math.round((values.at(-1)! / averageOf(values) - 1) * 100)
  if (Math.abs(percent) < 3) return { words: '与均价持平', look: '' }
  return percent < 0 ? { words: `低于均价${-percent}%`, look: 'good' } : { words: `高于均价${percent}%`, look: 'warn' }
}

/**
 * The points that make the shape of a line: of each stretch its lowest and its highest, so that no peak is lost, and both
 * ends. A chart as wide as a phone shows no more than `most`.
 */
export function thinOut(values: number[], most = 200): [day: number, value: number][] {
  const all = values.map((value, day): [number, number] => [day, value])
  if (all.length <= most) return all
  const stretch = Math.ceil(all.length / (most / 2))
  const points = [all[0]!]
  for (let from = 1; from < all.length - 1; from += stretch) {
    const part = all.slice(from, Math.min(from + stretch, all.length - 1))
    const low = part.reduce((a, b) => (b[1] < a[1] ? b : a))
    const high = part.reduce((a, b) => (b[1] > a[1] ? b : a))
    points.push(...(low === high ? [low] : low[0] < high[0] ? [low, high] : [high, low]))
  }
  return [...points, all.at(-1)!]
}

/** Up to four days to be written under a chart, evenly apart. */
export const axisDays = (count: number): number[] => [
  ...new Set([0, 1, 2, 3].map((n) => Math.round(((count - 1) * n) / 3))),
]
