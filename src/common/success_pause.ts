import type { Screen } from '../shell/navigation'

/**
 * Waits for `ms`, so that the user can read a success message before the caller opens the next screen. If the user has
 * opened another screen meanwhile, also waits until the user returns, so that the next screen doesn't cover the other one.
 */
export async function pauseForSuccessMessage(screen: Screen, ms: number): Promise<void> {
  await screen.pauseOnSuccess(ms)
  if (!screen.state.shown)
    await new Promise<void>((resolve) => {
      const off = screen.on('show', () => {
        off()
        resolve()
      })
    })
  // `pauseOnSuccess` keeps a page reload from restoring this screen. Undone here, because the user can return to it.
  screen.state.done = false
}
