type Options = Record<string, unknown>
/** What somebody else has written. */
export interface RawChartOptions {
  title?: { text?: unknown }
  xAxis?: unknown
  yAxis?: unknown
  series?: unknown
}

/** More than these can't be told apart on a phone, and would keep it busy. */
const MOST = { series: 20, axes: 2, points: 3_000, slices: 200, letters: 100, time: 1e14 }

/** What a chart may set, wherever in it that stands. */
const KNOWN = new Set(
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
/** Words to read, and figures that are told. All others are measures of how it looks. */
const WORDS = new Set(['name', 'formatter', 'data', 'value', 'stack', 'min', 'max'])
const FIGURES = new Set(['data', 'value', 'min', 'max', 'interval', 'minInterval'])
const LIMITS: Record<string, number> = { splitNumber: 20, symbolSize: 100 }

/** A colour, a place, a kind. No address, which could open a picture. */
const STYLE = /^(?!url)[\w#%.,() -]{1,40}$/i

const short = (text: string) => (text.length > MOST.letters ? `${text.slice(0, MOST.letters)}…` : text)

function take(given: unknown, key: string): unknown {
  if (typeof given === 'string') return WORDS.has(key) ? short(given) : STYLE.test(given) ? given : undefined
  if (/type$/i.test(key)) return undefined // a line's can be the lengths of its dashes
  if (typeof given === 'number') {
    if (FIGURES.has(key)) return Number.isFinite(given) ? given : undefined
    const most = LIMITS[key] ?? 1_000
    return Math.round(Math.max(-most, Math.min(given, most)) * 100) / 100
  }
  if (Array.isArray(given)) return given.map((one) => take(one, key))
  if (typeof given !== 'object' || !given) return given
  return Object.fromEntries(
    Object.entries(given).flatMap(([name, value]) => (KNOWN.has(name) ? [[name, take(value, name)]] : [])),
  )
}

const all = (given: unknown): Options[] | undefined =>
  given === undefined || given === null ? undefined : [given].flat().map((one) => take(one, '') as Options)

/** The numbers among what a chart tells. */
const figures = (given: unknown): number[] => {
  if (Array.isArray(given)) return given.flatMap(figures)
  return typeof given === 'object' && given ? figures((given as Options).value) : [Math.abs(Number(given)) || 0]
}
const largest = (given: unknown) => figures(given).reduce((most, one) => Math.max(most, one), 0)

/** Takes what a chart needs out of options from outside. One that is too much is no chart: half of it would look whole. */
export function sanitizeChartOptions({ title, xAxis, yAxis, series }: RawChartOptions) {
  const [rows = [], x, y] = [series, xAxis, yAxis].map(all)
  const axes = [x ?? [], y ?? []]
  const told = [...rows, ...axes.flat()].map(({ data }) => [data].flat())
  const points = told.reduce((sum, { length }) => sum + length, 0)
  const slices = rows.some(({ type, data }) => type === 'pie' && [data].flat().length > MOST.slices)
  if (rows.length > MOST.series || axes.some(({ length }) => length > MOST.axes) || points > MOST.points || slices)
    throw new Error('Too much for a chart')

  for (const axis of axes.flat()) {
    const reach = largest([told, axis.min, axis.max])
    if (axis.type === 'time' && reach > MOST.time) throw new Error('No time')
    // A mark at each step of this length could be millions.
    const span = Number(axis.max ?? NaN) - Number(axis.min ?? NaN) || reach
    if (!(Number(axis.interval) > span / 100)) delete axis.interval
  }
  return { title: short(String(title?.text ?? '')), xAxis: x, yAxis: y, series: rows }
}
