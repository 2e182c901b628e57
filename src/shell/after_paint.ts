let painted: Promise<void> | undefined

const MAX_WAIT = 200 // ms; ends the wait in the background, where the browser paints no frames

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

/** Resolves when the screen that is opening has been painted. Requests wait for this, so the screen appears sooner. */
export const afterPaint = (): Promise<void> | undefined => painted
