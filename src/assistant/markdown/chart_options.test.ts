import { expect, test } from 'vitest'
import { sanitizeChartOptions } from './chart_options'

const many = (count: number, one: unknown = 1) => Array.from({ length: count }, () => one)

test('allowed options are kept within limits, and options that load a URL are removed', () => {
  const { series, yAxis } = sanitizeChartOptions({
    yAxis: { type: 'value', splitNumber: 1e9, interval: 1e-9, axisLabel: { formatter: '{value} 元', rich: {} } },
    series: {
      type: 'line',
      name: '整盘',
      smooth: true,
      data: [1, [2, 3], { value: 4, itemStyle: { color: '#fa5400' } }, '-'],
      symbol: 'image://https://a.example/b.png',
      symbolSize: 1e9,
      markPoint: {},
      itemStyle: { color: { image: 'https://a.example/b.png' } },
      lineStyle: { color: 'url(https://a.example/b.svg)', type: [1e-9], width: 2.5 },
    },
  })
  expect(yAxis).toEqual([{ type: 'value', splitNumber: 20, axisLabel: { formatter: '{value} 元' } }])
  expect(series).toEqual([
    {
      type: 'line',
      name: '整盘',
      smooth: true,
      data: [1, [2, 3], { value: 4, itemStyle: { color: '#fa5400' } }, '-'],
      symbolSize: 100,
      itemStyle: { color: {} },
      lineStyle: { width: 2.5 },
    },
  ])
})

test('the interval of an axis is kept if the tick marks are far enough apart', () => {
  const axis = { min: 0, max: 25, interval: 5 }
  expect(
    sanitizeChartOptions({ yAxis: [axis, { interval: 50 }], series: [{ type: 'bar', data: [250] }] }).yAxis,
  ).toEqual([axis, { interval: 50 }])
})

test.each([
  ['axes', { xAxis: many(20, { type: 'time' }), series: [] }],
  ['series', { series: many(1_000, { type: 'line', data: [1] }) }],
  ['points', { series: [{ type: 'bar', data: many(100_000) }] }],
  ['slices', { series: [{ type: 'pie', data: many(2_000) }] }],
  ['years', { xAxis: { type: 'time' }, series: [{ type: 'line', data: [[8.64e15, 1]] }] }],
])('a chart with too many %s is refused', (_, given) => expect(() => sanitizeChartOptions(given)).toThrow())
