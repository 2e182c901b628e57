let painted: Promise<void> | undefined

const MAX_WAIT = 200 // ms; needed while the app is in the background, where the browser paints no frames

/** Makes `afterPaint` wait for the next frame. Called when a screen opens or changes. */
export function startWaitingForPaint(): void {
  painted ??= new Promise((done) => {
    const end = () => {
      painted = undefined
      done()
    }
    const timer = setTimeout(end, MAX_WAIT)
    requestAnimationFrame(() => {
      clearTimeout(timer)
      setTimeout(end)
    })
  })
}

/**
 * Resolves when the screen that is opening has been painted. Requests wait for this, as they would delay the screen.
 */
export const afterPaint = (): Promise<void> | undefined => painted
