import type { Screen } from '../shell/navigation'

/**
 * Waits so that the user can read a success message before the next screen opens. If he has opened another screen
 * meanwhile, waits until he returns, so that nothing opens over that one.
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
