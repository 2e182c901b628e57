/** When the browser has nothing else to do for at least `ms`: not between two frames of a scroll. */
export const whenIdle = (ms = 20): Promise<void> =>
  new Promise((done) => {
    if (!('requestIdleCallback' in window)) return void setTimeout(done, 100)
    const look = () => requestIdleCallback((spare) => (spare.timeRemaining() < ms ? look() : done()))
    look()
  })
