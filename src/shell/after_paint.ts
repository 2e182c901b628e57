let painted: Promise<void> | undefined

const LATEST = 200 // while the app is out of sight nothing is painted

/** Told when a screen opens. */
export function startWaitingForPaint(): void {
  painted ??= new Promise((done) => {
    const end = () => {
      painted = undefined
      done()
    }
    const timer = setTimeout(end, LATEST)
    requestAnimationFrame(() => {
      clearTimeout(timer)
      setTimeout(end)
    })
  })
}

/** What the user doesn't see waits until the screen that is just opening has been painted. */
export const afterPaint = (): Promise<void> | undefined => painted
