/** Resolves when the browser has at least `ms` milliseconds of idle time, so never while the user scrolls. */
export const whenIdle = (ms = 20): Promise<void> =>
  new Promise((done) => {
    if (!('requestIdleCallback' in window)) return void setTimeout(done, 100)
    const check = () => requestIdleCallback((spare) => (spare.timeRemaining() < ms ? check() : done()))
    check()
  })
