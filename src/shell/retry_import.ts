const PAUSE = 1_000

/** Loads code that the app can't do without: if loading fails, tries again every second until it succeeds. */
export const retryImport = <T>(load: () => Promise<T>): Promise<T> =>
  load().catch(async (error) => {
    console.warn(error)
    await new Promise((done) => setTimeout(done, PAUSE))
    return retryImport(load)
  })
