import type { Screen } from '../shell/navigation'

/**
 * A pause in which a success is read, before the screen leads on. It lasts until the user is here: nothing opens over what
 * he has gone on to.
 */
export async function pauseForSuccessMessage(screen: Screen, ms: number): Promise<void> {
  await screen.pauseOnSuccess(ms)
  if (!screen.state.shown)
    await new Promise<void>((here) => {
      const off = screen.on('show', () => {
        off()
        here()
      })
    })
  screen.state.done = false // he may come back to it
}
