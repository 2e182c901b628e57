import type { Screen } from '../shell/navigation'

/**
 * Waits so that the user can read a success message before the next screen opens. If the user opens another screen
 * meanwhile, also waits for the return to this one, so that the next screen doesn't cover the other screen.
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
  screen.state.done = false // the user may return to this screen, so a page reload must restore it
}
