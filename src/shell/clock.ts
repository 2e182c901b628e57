/** How long the page's own clock has stood still while the phone slept. */
let slept = 0

/**
 * Milliseconds that run on by themselves. The phone's clock can be put forward or back at any time. The page's own can't, but
 * on some phones it sleeps with them; then the phone's tells how long that was.
 */
export const running = (): number => performance.now() + slept

export function watchSleep(): void {
  const ahead = () => Date.now() - performance.now()
  let before = ahead()
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) slept += Math.max(0, ahead() - before)
    before = ahead()
  })
}
