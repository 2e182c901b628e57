import { type FunctionalComponent, h, type Ref, ref } from 'vue'
import { useScreen } from '../shell/navigation'

const SECONDS = { 天: 86_400, 小时: 3_600, 时: 3_600, 分: 60, 分钟: 60, 秒: 1 }
type Unit = keyof typeof SECONDS

/**
 * What is left until a moment, in the units that are wanted: "天 小时 分". Whole days stand as they are, all else with two
 * digits; where days aren't asked for, they count as hours. Once the moment has passed, or isn't known, all is zero.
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

/** The same in running text: 2天06小时41分. */
export const timeLeftText = (...given: Parameters<typeof timeDifference>): string =>
  timeDifference(...given)
    .flat()
    .join('')

/**
 * The same in large figures, the units small beside them: `<TimeLeft :to="ltm_receive" :now="now" units="天 小时 分" />`.
 * What stands in it ends the line.
 */
export const TimeLeft: FunctionalComponent<{ to?: number; now: number; units: string }> = (given, { slots }) => {
  const figures = timeDifference(given.to, given.now, given.units)
  return h('span', { class: 'runs' }, [
    ...figures.flatMap(([figure, unit]) => [h('em', figure), unit]),
    slots.default?.(),
  ])
}
TimeLeft.props = ['to', 'now', 'units']

/** This device's time, second by second while the screen is in front. Deadlines are worked out from it at each tick. */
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
