/** Difference between the phone's clock and `performance.now()`, which some phones stop while they sleep. */
const clockDifference = () => Date.now() - performance.now()
let offset = clockDifference()

/**
 * Returns the current time in ms, unaffected by changes to the phone's clock since the page was loaded. Use it for
 * countdowns and for comparing times.
 */
export const monotonicNow = (): number => Math.round(performance.now() + offset)

/** Makes `monotonicNow` include the time that the phone sleeps. */
export function addSleepToClock(): void {
  let before = clockDifference()
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) offset += Math.max(0, clockDifference() - before)
    before = clockDifference()
  })
}
