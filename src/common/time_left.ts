import { type FunctionalComponent, h, type Ref, ref } from 'vue'
import { useScreen } from '../shell/navigation'

const SECONDS = { 天: 86_400, 小时: 3_600, 时: 3_600, 分: 60, 分钟: 60, 秒: 1 }
type Unit = keyof typeof SECONDS

/**
 * Splits the time until `target` into `units`, such as "天 小时 分" (days, hours, minutes). All figures except days have at
 * least two digits. Without days in `units`, the hours go beyond 24. If `target` is past or unknown, all figures are zero.
 */
export function timeDifference(
  target: number | undefined,
  now: number,
  units: string,
): [figure: string, unit: string][] {
  let rest = Math.max(0, Math.floor(((target ?? 0) - now) / 1_000) || 0)
  return (units.split(' ') as Unit[]).map((unit) => {
    const figure = Math.floor(rest / SECONDS[unit])
    rest %= SECONDS[unit]
    return [String(figure).padStart(unit === '天' ? 1 : 2, '0'), unit]
  })
}

/** Formats the time until a target as one text: "2天06小时41分". */
export const timeLeftText = (...given: Parameters<typeof timeDifference>): string =>
  timeDifference(...given)
    .flat()
    .join('')

/**
 * Shows the time until `to` in large figures with small units. The content of the slot follows on the same line.
 *
 *     <TimeLeft :to="ltm_receive" :now="now" units="天 小时 分" />
 */
export const TimeLeft: FunctionalComponent<{ to?: number; now: number; units: string }> = (given, { slots }) => {
  const figures = timeDifference(given.to, given.now, given.units)
  return h('span', { class: 'runs' }, [
    ...figures.flatMap(([figure, unit]) => [h('em', figure), unit]),
    slots.default?.(),
  ])
}
TimeLeft.props = ['to', 'now', 'units']

/** Returns the device's time, updated every second while the screen is on top. Countdowns are computed from it. */
export function useNow(): Ref<number> {
  const screen = useScreen()
  const now = ref(Date.now())
  const tick = () => (now.value = Date.now())
  let stop = () => {}
  screen.on('hide', () => stop())
  screen.on('show', () => {
    stop()
    tick()
    stop = screen.every(1_000, tick)
  })
  return now
}
