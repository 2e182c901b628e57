import { BarChart, LineChart, PieChart, ScatterChart } from 'echarts/charts'
import { GridComponent, LegendComponent, TitleComponent, TooltipComponent } from 'echarts/components'
import { type EChartsCoreOption, init, use } from 'echarts/core'
import { SVGRenderer } from 'echarts/renderers'
import { type RawChartOptions, sanitizeChartOptions } from './chart_options'

const KINDS = { bar: BarChart, line: LineChart, pie: PieChart, scatter: ScatterChart }
use([...Object.values(KINDS), GridComponent, LegendComponent, TitleComponent, TooltipComponent, SVGRenderer])

const LOOK = {
  color: ['#fa5400', '#4a515d', '#268e52', '#8ea3c0', '#e0a23c'],
  textStyle: { fontFamily: 'inherit', color: '#676d78' },
  grid: { left: 4, right: 12, top: 40, bottom: 28, containLabel: true },
}

/**
 * Draws a chart from the JSON options in the text of an element. Returns a function that removes the chart. The options
 * are untrusted, and could make the library render markup, load URLs or work endlessly, so they are sanitised first.
 */
export function drawChart(element: HTMLElement): () => void {
  const source = element.textContent
  element.textContent = ''
  const chart = init(element)
  try {
    chart.setOption(optionsOf(JSON.parse(source)))
  } catch {
    chart.dispose()
    element.textContent = '图表无法显示' // while the answer arrives, the options are incomplete
    element.classList.add('broken')
    return () => {}
  }
  element.classList.add('drawn')
  // The element may still be growing in an opening animation, and its size can change with the window.
  const place = new ResizeObserver(() => element.clientWidth && chart.resize())
  place.observe(element)
  return () => {
    place.disconnect()
    chart.dispose()
  }
}

function optionsOf(given: RawChartOptions): EChartsCoreOption {
  const { title, xAxis, yAxis, series } = sanitizeChartOptions(given)
  const kinds = series.map(({ type }) => String(type))
  if (!kinds.length || !kinds.every((kind) => Object.hasOwn(KINDS, kind))) throw new Error(`No chart: ${kinds}`)
  const round = kinds.includes('pie')
  return {
    ...LOOK,
    title: {
      text: title,
      textStyle: { fontSize: 14, fontWeight: 600, color: '#1d2129' },
    },
    legend: { bottom: 0, itemWidth: 12, itemHeight: 8 },
    tooltip: { trigger: round ? 'item' : 'axis', renderMode: 'richText', confine: true },
    xAxis: round ? undefined : (xAxis ?? { type: yAxis?.[0]?.type === 'category' ? 'value' : 'category' }),
    yAxis: round ? undefined : (yAxis ?? { type: 'value' }),
    series,
  }
}
