type Options = Record<string, unknown>
/** Chart options from the AI service. They can contain anything. */
export interface RawChartOptions {
  title?: { text?: unknown }
  xAxis?: unknown
  yAxis?: unknown
  series?: unknown
}

/** Limits for a chart. A larger one would be unreadable on a phone, and would keep it busy. */
const MAX = { series: 20, axes: 2, points: 3_000, slices: 200, letters: 100, time: 1e14 }

/** The names of all allowed options, at any level. Everything else is removed. */
const ALLOWED_KEYS = new Set(
  `
  type name data value min max show color opacity
  position offset inverse scale boundaryGap splitNumber interval minInterval onZero alignTicks alignWithLabel
  nameLocation nameGap nameRotate nameTextStyle axisLine axisTick axisLabel splitLine splitArea
  label endLabel labelLine formatter rotate distance margin padding inside align verticalAlign hideOverlap showMinLabel
  showMaxLabel overflow width height length length2 fontSize fontWeight fontStyle lineHeight backgroundColor
  itemStyle lineStyle areaStyle textStyle backgroundStyle origin borderColor borderWidth borderRadius borderType
  x y x2 y2 r colorStops global
  xAxisIndex yAxisIndex stack smooth smoothMonotone step connectNulls symbol symbolSize symbolRotate showSymbol showAllSymbol
  barWidth barMaxWidth barMinWidth barMinHeight barGap barCategoryGap showBackground
  radius center roseType startAngle endAngle clockwise minAngle padAngle minShowLabelAngle avoidLabelOverlap
  emphasis focus scaleSize colorBy z silent animation
  `.match(/\w+/g),
)
/** Options that can have any text. The text of all other options must match `STYLE`. */
const TEXT_KEYS = new Set(['name', 'formatter', 'data', 'value', 'stack', 'min', 'max'])
/** Options whose numbers are data and stay exact. The numbers of all other options are limited and rounded. */
const DATA_KEYS = new Set(['data', 'value', 'min', 'max', 'interval', 'minInterval'])
const MAX_VALUES: Record<string, number> = { splitNumber: 20, symbolSize: 100 }

/** Matches the values of appearance options: colours, positions, types. No URLs, because the chart would load them. */
const STYLE = /^(?!url)[\w#%.,() -]{1,40}$/i

const truncate = (text: string) => (text.length > MAX.letters ? `${text.slice(0, MAX.letters)}…` : text)

function sanitize(given: unknown, key: string): unknown {
  if (typeof given === 'string') return TEXT_KEYS.has(key) ? truncate(given) : STYLE.test(given) ? given : undefined
  // Options such as `type` and `borderType` must be text, which was handled above. Other values are removed: a list of
  // tiny dash lengths, for example, would freeze the phone while it draws the line.
  if (/type$/i.test(key)) return undefined
  if (typeof given === 'number') {
    if (DATA_KEYS.has(key)) return Number.isFinite(given) ? given : undefined
    const most = MAX_VALUES[key] ?? 1_000
    return Math.round(Math.max(-most, Math.min(given, most)) * 100) / 100
  }
  if (Array.isArray(given)) return given.map((one) => sanitize(one, key))
  if (typeof given !== 'object' || !given) return given
  return Object.fromEntries(
    Object.entries(given).flatMap(([name, value]) => (ALLOWED_KEYS.has(name) ? [[name, sanitize(value, name)]] : [])),
  )
}

const sanitizeList = (given: unknown): Options[] | undefined =>
  given === undefined || given === null ? undefined : [given].flat().map((one) => sanitize(one, '') as Options)

/** Returns the absolute values of all numbers in chart data, which can be nested. */
const numbersIn = (given: unknown): number[] => {
  if (Array.isArray(given)) return given.flatMap(numbersIn)
  return typeof given === 'object' && given ? numbersIn((given as Options).value) : [Math.abs(Number(given)) || 0]
}
const largest = (given: unknown) => numbersIn(given).reduce((most, one) => Math.max(most, one), 0)

/** Removes all options that aren't allowed. Throws if there is too much data: a shortened chart would be misleading. */
export function sanitizeChartOptions({ title, xAxis, yAxis, series }: RawChartOptions) {
  const [rows = [], x, y] = [series, xAxis, yAxis].map(sanitizeList)
  const axes = [x ?? [], y ?? []]
  const allData = [...rows, ...axes.flat()].map(({ data }) => [data].flat())
  const points = allData.reduce((sum, { length }) => sum + length, 0)
  const slices = rows.some(({ type, data }) => type === 'pie' && [data].flat().length > MAX.slices)
  if (rows.length > MAX.series || axes.some(({ length }) => length > MAX.axes) || points > MAX.points || slices)
    throw new Error('Too much for a chart')

  for (const axis of axes.flat()) {
    const reach = largest([allData, axis.min, axis.max])
    if (axis.type === 'time' && reach > MAX.time) throw new Error('No time')
    // Removes `interval`, the distance between tick marks, if it is so small that there could be millions of them.
    const span = Number(axis.max ?? NaN) - Number(axis.min ?? NaN) || reach
    if (!(Number(axis.interval) > span / 100)) delete axis.interval
  }
  return { title: truncate(String(title?.text ?? '')), xAxis: x, yAxis: y, series: rows }
}
