/** How far this device's time is ahead of the page's own clock, which stands still on some phones while they sleep. */
const ahead = () => Date.now() - performance.now()
let origin = ahead()

/**
 * This device's time, as it has run on since the start of the page: the phone's clock can be put forward or back under it.
 * What is counted or compared within one visit goes by this.
 */
export const monotonicNow = (): number => Math.round(performance.now() + origin)

export function addSleepToClock(): void {
  let before = ahead()
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) origin += Math.max(0, ahead() - before)
    before = ahead()
  })
}
