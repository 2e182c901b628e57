import { BarChart, LineChart } from 'echarts/charts'
import { GridComponent } from 'echarts/components'
import { init, use } from 'echarts/core'
import { CanvasRenderer } from 'echarts/renderers'
import { averageOf, axisDays, thinOut, type Trend } from './trend'

use([BarChart, LineChart, GridComponent, CanvasRenderer])

export type ChartShape = 'line' | 'curve' | 'columns'

export interface DrawnChart {
  trend: Trend
  /** Returns the position of a value in pixels, from the top left corner of the chart. */
  at: (day: number, value: number) => [x: number, y: number]
  /** Returns the index of the day that is nearest to the horizontal position `x`. */
  dayAt: (x: number) => number
  /** Width of the chart and of one column, in pixels. */
  width: number
  column: number
  /** Vertical position, in pixels, where the date labels begin. */
  bottom: number
  end: () => void
}

/** Draws a static chart. `chart_values.vue` lies on top of it and shows the values of the day that the user touches. */
export function drawChart(element: HTMLElement, trend: Trend, shape: ChartShape, average: boolean): DrawnChart {
  const { days, lines } = trend
  const { fontFamily } = getComputedStyle(element)
  const rem = parseFloat(getComputedStyle(document.documentElement).fontSize)
  const last = days.length - 1
  const most = Math.max(...lines.flatMap(({ values }) => values))
  const air = Math.max(0.5, last * 0.05)
  const column = Math.min(0.28 * rem, (0.5 * element.clientWidth) / (days.length + 1))
  const label = { color: '#676d78', fontSize: 0.2 * rem, fontFamily }

  const chart = init(element)
  chart.setOption({
    animation: false,
    grid: {
      left: 0,
      right: 0,
      top: 0.4 * rem,
      bottom: 0,
      outerBoundsMode: 'same',
      outerBoundsContain: 'axisLabel',
    },
    xAxis: {
      type: 'value',
      min: -air,
      max: last + air,
      axisLine: { show: false },
      axisTick: { show: false },
      splitLine: { show: false },
      axisLabel: { ...label, customValues: axisDays(days.length), formatter: (day: number) => days[day] ?? '' },
    },
    yAxis: {
      type: 'value',
      scale: shape === 'line',
      splitNumber: 3,
      minInterval: shape === 'line' ? minPriceStep(averageOf(lines[0]!.values)) : 1,
      axisLine: { show: false },
      axisTick: { show: false },
      splitLine: { lineStyle: { color: '#dfe3e9', type: [3, 3] } },
      axisLabel: { ...label, formatter: most < 1_000_000 ? String : formatTenThousands },
    },
    series: [
      ...lines.map(({ color, values }) => ({
        type: shape === 'columns' ? 'bar' : 'line',
        silent: true,
        data: thinOut(values),
        color,
        barWidth: column,
        itemStyle: { borderRadius: shape === 'columns' ? [0.04 * rem, 0.04 * rem, 0, 0] : undefined },
        lineStyle: { width: 0.035 * rem, join: 'round' },
        smooth: shape === 'curve' && 0.4,
        smoothMonotone: 'x',
        symbol: days.length > 31 ? 'none' : 'emptyCircle',
        symbolSize: 0.1 * rem,
        showAllSymbol: true,
      })),
      average && {
        type: 'line',
        silent: true,
        data: [-air, last + air].map((day) => [day, averageOf(lines[0]!.values)]),
        symbol: 'none',
        lineStyle: { width: 0.02 * rem, color: '#676d78', type: [5, 4] },
      },
    ].filter(Boolean),
  })

  // Both axes are linear, so the positions of two points are enough to calculate all others.
  const [[left, bottom], [right, top]] = [
    [0, 0],
    [1, 1],
  ].map((place) => chart.convertToPixel({ gridIndex: 0 }, place)) as [[number, number], [number, number]]
  return {
    trend,
    at: (day, value) => [left + day * (right - left), bottom + value * (top - bottom)],
    dayAt: (x) => Math.max(0, Math.min(last, Math.round((x - left) / (right - left)))),
    width: element.clientWidth,
    column,
    bottom: element.clientHeight - 0.36 * rem,
    end: () => chart.dispose(),
  }
}

/** Formats axis labels in units of 10,000 ("150万"). Longer labels would leave too little room for the chart. */
const formatTenThousands = (value: number): string => (value ? `${value / 10_000}万` : '0')

/** Returns the smallest step of the price axis. With smaller steps, a change of one cent would look like a big jump. */
const minPriceStep = (price: number): number => 10 ** Math.floor(Math.log10(price / 10))

// The first chart takes several times as long to draw as later ones. So the app draws two hidden charts in advance.
const hiddenElement = document.createElement('div')
hiddenElement.style.cssText = 'position: fixed; width: 300px; height: 150px; visibility: hidden'
document.body.append(hiddenElement)
const values = Array.from({ length: 100 }, (_, n) => n % 7)
const trend = { days: values.map(String), lines: [{ name: '', color: '#fff', values }] }
for (const shape of ['line', 'columns'] as const) drawChart(hiddenElement, trend, shape, true).end()
hiddenElement.remove()
