import { BarChart, LineChart, PieChart } from 'echarts/charts'
import { GridComponent, LegendComponent, TitleComponent, TooltipComponent } from 'echarts/components'
import { type EChartsCoreOption, init, use } from 'echarts/core'
import { SVGRenderer } from 'echarts/renderers'

use([BarChart, LineChart, PieChart, GridComponent, LegendComponent, TitleComponent, TooltipComponent, SVGRenderer])

const LOOK = {
  color: ['#fa5400', '#4a515d', '#268e52', '#8ea3c0', '#e0a23c'],
  textStyle: { fontFamily: 'inherit', color: '#676d78' },
  grid: { left: 4, right: 12, top: 40, bottom: 28, containLabel: true },
}

type Part = Record<string, unknown>

/**
 * Draws the chart whose options an element holds as JSON, and gives what ends it. Only data and words are taken from
 * the options: they come from outside, and the library can draw markup and open addresses.
 */
export function drawChart(element: HTMLElement): () => void {
  let given: Part
  try {
    given = JSON.parse(element.textContent)
  } catch {
    return () => {} // still on its way, or no chart at all: it stays text
  }
  const { title, xAxis, yAxis, series } = given
  element.textContent = ''
  element.classList.add('drawn')
  const chart = init(element)
  chart.setOption({
    ...LOOK,
    title: {
      text: String((title as Part)?.text ?? ''),
      textStyle: { fontSize: 14, fontWeight: 600, color: '#1d2129' },
    },
    legend: { bottom: 0, itemWidth: 12, itemHeight: 8 },
    tooltip: { trigger: xAxis ? 'axis' : 'item', renderMode: 'richText', confine: true },
    xAxis,
    yAxis,
    series,
  } as EChartsCoreOption)
  // Its place may still be opening, and can change with the window.
  const place = new ResizeObserver(() => element.clientWidth && chart.resize())
  place.observe(element)
  return () => {
    place.disconnect()
    chart.dispose()
  }
}
